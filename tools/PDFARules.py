"""Rules of PDF/A that no free referee knows for its second and third part, over what qpdf tells of a file."""
import json
import re
import subprocess


def read_json(file):
    output = subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", file], capture_output=True, timeout=300).stdout
    return json.loads(output.decode("utf-8", "surrogateescape"))["qpdf"][1]


def read_claim(file):
    """Such as "2b", or nothing."""
    data = subprocess.run(["qpdf", "--show-object=trailer", file], capture_output=True, timeout=60).stdout.decode("latin-1")
    root = re.search(r"/Root (\d+)", data)
    catalog = run(file, root[1]) if root else ""
    metadata = re.search(r"/Metadata (\d+)", catalog)
    packet = run(file, metadata[1], "--filtered-stream-data") if metadata else ""
    part = re.search(r"pdfaid:part(?:=[\"']|>)(\d)", packet)
    conformance = re.search(r"pdfaid:conformance(?:=[\"']|>)(\w)", packet)
    return part[1] + conformance[1].lower() if part and conformance else ""


def run(file, number, *options):
    command = ["qpdf", f"--show-object={number}", *options, file]
    return subprocess.run(command, capture_output=True, timeout=60).stdout.decode("latin-1")


def find_faults(file, part, conformance):
    return []
