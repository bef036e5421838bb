"""Rules of PDF/A that no free referee knows for its second and third part, over what qpdf tells of a file."""
import base64
import json
import re
import subprocess

import FontRules

BLEND_MODES = set("Normal Compatible Multiply Screen Overlay Darken Lighten ColorDodge ColorBurn HardLight SoftLight "
                  "Difference Exclusion Hue Saturation Color Luminosity".split())
ACTIONS = set("GoTo GoToR GoToE Thread URI Named SubmitForm".split())
INVISIBLE, HIDDEN, PRINT, NO_VIEW, TOGGLE_NO_VIEW = 1, 2, 4, 32, 256


class Document:
    """The objects of a file; dictionaries of streams stand for the streams."""

    def __init__(self, file):
        command = ["qpdf", "--json=2", "--json-key=qpdf", "--json-stream-data=inline", "--decode-level=generalized", file]
        output = subprocess.run(command, capture_output=True, timeout=300).stdout
        self.objects, self.data = {}, {}
        for name, entry in json.loads(output.decode("utf-8", "surrogateescape"))["qpdf"][1].items():
            if "stream" in entry:
                self.objects[name[4:]] = entry["stream"]["dict"]
                self.data[name[4:]] = entry["stream"].get("data", "")
            else:
                self.objects[name[4:] if name != "trailer" else name] = entry["value"]

    def get(self, value, *keys):
        """What a value or a path of keys leads to, references followed."""
        for key in (None,) + keys:
            if key is not None:
                value = value.get(key) if isinstance(value, dict) else None
            if isinstance(value, str) and re.fullmatch(r"\d+ \d+ R", value):
                value = self.objects.get(value)
        return value

    def get_items(self, value, *keys):
        found = self.get(value, *keys)
        return [self.get(item) for item in found] if isinstance(found, list) else []

    def walk(self):
        """Every value, with the number of the object that it is in."""
        for number, value in self.objects.items():
            pending = [value]
            while pending:
                value = pending.pop()
                yield number, value
                if isinstance(value, dict):
                    pending.extend(value.keys())
                    pending.extend(value.values())
                elif isinstance(value, list):
                    pending.extend(value)

    def get_content(self, value):
        """The plain data of a stream, or of all streams of an array."""
        if isinstance(value, list):
            return b" ".join(self.get_content(item) for item in value)
        if isinstance(value, str) and isinstance(self.objects.get(value), list):
            return self.get_content(self.objects[value])
        return base64.b64decode(self.data.get(value, "")) if isinstance(value, str) else b""


def read_claim(file):
    """Such as "2b", or nothing."""
    def show(number, *options):
        command = ["qpdf", f"--show-object={number}", *options, file]
        return subprocess.run(command, capture_output=True, timeout=60).stdout.decode("latin-1")

    root = re.search(r"/Root (\d+)", show("trailer"))
    metadata = re.search(r"/Metadata (\d+)", show(root[1])) if root else None
    packet = show(metadata[1], "--filtered-stream-data") if metadata else ""
    part = re.search(r"pdfaid:part(?:=[\"']|>)(\d)", packet)
    conformance = re.search(r"pdfaid:conformance(?:=[\"']|>)(\w)", packet)
    return part[1] + conformance[1].lower() if part and conformance else ""


def find_faults(file, part, conformance):
    document = Document(file)
    faults = list(find_colour_faults(document, part))
    if part > 1:
        for find in (find_object_faults, find_picture_faults, find_annotation_faults, find_layer_faults,
                     find_catalog_faults):
            faults.extend(find(document))
        faults.extend(find_attachment_faults(document, part))
    faults.extend(FontRules.find_font_faults(document, part, conformance))
    return list(dict.fromkeys(faults))


def get_operators(document, number, value):
    """The content of a page, form, pattern or glyphs without its texts and inline pictures."""
    glyphs = list((document.get(value, "/CharProcs") or {}).values())
    content = document.get_content(glyphs or value.get("/Contents", number if number in document.data else None))
    return re.sub(rb"\((?:\\.|[^\\()])*\)|\sID\s.*?\sEI(?=\s|$)", b" ", content, flags=re.S)


def uses_resources(document, number, value):
    named = rb"/(?!Device|Pattern\s)[^\s/<>\[\]()]+\s+(?:[-+.\d]+\s+)?(?:Tf|Do|gs|cs|scn|sh|BDC|DP)(?=\s|$)"
    return re.search(named, get_operators(document, number, value), flags=re.I)


def find_object_faults(document):
    for number, value in document.walk():
        if isinstance(value, str) and value.startswith("/") and len(value.encode("utf-8", "surrogateescape")) > 128:
            yield f"{number}: name too long"
        if isinstance(value, str) and value[:2] in ("u:", "b:") and len(value) > 2 * 32767 + 2:
            yield f"{number}: string too long"
        if not isinstance(value, dict):
            continue
        kind = value.get("/Type")
        if kind == "/Page":
            box = document.get(value, "/MediaBox") or [0, 0, 0, 0]
            if not all(3 <= abs(document.get(box[i + 2]) - document.get(box[i])) <= 14400 for i in (0, 1)):
                yield f"{number}: page size"
            for key in ("/PresSteps", "/AA"):
                if key in value:
                    yield f"{number}: page with {key}"
        draws = kind == "/Page" or value.get("/Subtype") in ("/Form", "/Type3") or value.get("/PatternType") == 1
        if draws and kind != "/Annot" and not isinstance(document.get(value, "/Resources"), dict) and \
                uses_resources(document, number, value):
            yield f"{number}: no resources of its own"
        if any(key in value for key in ("/TR", "/HTP")) and ("/ca" in value or kind == "/ExtGState"):
            yield f"{number}: transfer function"
        if value.get("/OPM", 0) not in (0,):
            yield f"{number}: OPM"
        mode = document.get(value, "/BM")  # A glyph may be called so, too.
        if isinstance(mode, (str, list)) and str(mode)[1:] not in BLEND_MODES:
            yield f"{number}: blend mode {mode}"
    for number in document.data:
        stream = document.objects[number]
        if any(key in stream for key in ("/F", "/FFilter", "/FDecodeParms")):
            yield f"{number}: data of another file"
        if re.search("LZW|Crypt", json.dumps(document.get(stream, "/Filter"))):
            yield f"{number}: filter"


def find_picture_faults(document):
    """JPEG 2000 files have one, three or four colours."""
    for number, data in document.data.items():
        if "JPXDecode" in json.dumps(document.get(document.objects[number], "/Filter")):
            header = re.search(rb"ihdr.{8}(..)", base64.b64decode(data), re.S)
            if not header or int.from_bytes(header[1], "big") not in (1, 2, 3, 4):
                yield f"{number}: JPEG 2000 with odd colours"


def find_device_colours(document, space, depth=0):
    space = document.get(space)
    if space in ("/DeviceRGB", "/DeviceCMYK"):
        return {space}
    if not isinstance(space, list) or not space or depth > 5:
        return set()
    place = {"/Indexed": 1, "/Pattern": 1, "/Separation": 2, "/DeviceN": 2}.get(document.get(space[0]))
    return find_device_colours(document, space[place], depth + 1) if place and len(space) > place else set()


def find_colour_faults(document, part):
    """Device colours need the output intent, or a default space where they are used."""
    catalog = document.get(document.objects["trailer"], "/Root")
    intents = document.get_items(catalog, "/OutputIntents")
    components = {document.get(intent, "/DestOutputProfile", "/N") for intent in intents}
    covered = {"/DeviceRGB"} if 3 in components else {"/DeviceCMYK"} if 4 in components else set()
    inks = {}
    for number, value in document.walk():
        if part > 1 and isinstance(value, list) and len(value) > 3 and value[0] == "/Separation":
            look = json.dumps([document.get(value[2]), normalise(document, value[3])])
            if value[1] not in ("/All", "/None") and inks.setdefault(value[1], look) != look:
                yield f"{number}: {value[1]} looks different elsewhere"
        if part > 1 and isinstance(value, list) and len(value) > 3 and value[0] == "/DeviceN":
            attributes = document.get(value[4]) if len(value) > 4 else {}
            known = set(document.get(attributes, "/Colorants") or {})
            known |= set(document.get_items(attributes, "/Process", "/Components"))
            known |= {"/Cyan", "/Magenta", "/Yellow", "/Black", "/None"}
            if not set(document.get_items(value[1])) <= known:
                yield f"{number}: DeviceN without Colorants"
        if isinstance(value, list) and len(value) > 3 and value[0] in ("/Separation", "/DeviceN"):
            if part > 1 and re.search("[\udc80-\udcff]", str(document.get(value[1]))):
                yield f"{number}: name of an ink isn't UTF-8"
        if isinstance(value, dict) and value.get("/S") == "/Transparency":
            for space in find_device_colours(document, value.get("/CS")) - covered:
                yield f"{number}: blends in {space[1:]} without a profile"
        resources = document.get(value, "/Resources") if isinstance(value, dict) else None
        if not isinstance(resources, dict):
            continue
        used = set()
        for name, space in (document.get(resources, "/ColorSpace") or {}).items():
            if not name.startswith("/Default"):
                used |= find_device_colours(document, space)
        for drawn in (document.get(resources, "/XObject") or {}).values():
            used |= find_device_colours(document, document.get(drawn, "/ColorSpace"))
        for shading in (document.get(resources, "/Shading") or {}).values():
            used |= find_device_colours(document, document.get(shading, "/ColorSpace"))
        content = get_operators(document, number, value)
        if re.search(rb"(?:[-+.\d]+\s+){4}[kK](?=\s|$)|/DeviceCMYK\s+cs", content, flags=re.I):
            used.add("/DeviceCMYK")
        if re.search(rb"(?:[-+.\d]+\s+){3}(?:rg|RG)(?=\s|$)|/DeviceRGB\s+cs", content, flags=re.I):
            used.add("/DeviceRGB")
        defaults = document.get(resources, "/ColorSpace") or {}
        for space in used - covered:
            if space.replace("Device", "Default") not in defaults:
                yield f"{number}: {space[1:]} without a profile"


def normalise(document, value, depth=0):
    """A function without numbers of objects and the way in which its data are packed."""
    data = document.data.get(value, "") if isinstance(value, str) else ""
    value = document.get(value)
    if depth > 5:
        return None
    if isinstance(value, dict):
        packing = ("/Length", "/Filter", "/DecodeParms")
        return [data, {key: normalise(document, item, depth + 1) for key, item in sorted(value.items())
                       if key not in packing}]
    return [normalise(document, item, depth + 1) for item in value] if isinstance(value, list) else value


def find_annotation_faults(document):
    for number, value in document.walk():
        if not isinstance(value, dict):
            continue
        if value.get("/Type") == "/Page":
            for annotation in document.get_items(value, "/Annots"):
                yield from (f"{number}: annotation {fault}" for fault in judge_annotation(document, annotation))
        action = value.get("/S")
        if ("/Next" in value or value.get("/Type") == "/Action") and isinstance(action, str) and action[1:] not in ACTIONS:
            yield f"{number}: action {action}"


def judge_annotation(document, annotation):
    kind = document.get(annotation, "/Subtype")
    flags = document.get(annotation, "/F") or 0
    if kind != "/Popup" and (not flags & PRINT or flags & (INVISIBLE | HIDDEN | NO_VIEW | TOGGLE_NO_VIEW)):
        yield f"{kind} with flags {flags}"
    appearances = document.get(annotation, "/AP")
    box = [document.get(number) for number in document.get_items(annotation, "/Rect")] or [0, 0, 0, 0]
    if appearances is None and kind not in ("/Popup", "/Link") and box[0] != box[2] and box[1] != box[3]:
        yield f"{kind} without an appearance"
    if appearances is not None and set(appearances) != {"/N"}:
        yield f"{kind} with appearances {sorted(appearances)}"
    if kind == "/Widget" and ("/A" in annotation or "/AA" in annotation):
        yield "of a field with actions"


def find_layer_faults(document):
    layers = document.get(document.objects["trailer"], "/Root", "/OCProperties")
    if not layers:
        return
    groups = {item for item in document.get(layers, "/OCGs") or []}
    names = set()
    for configuration in [document.get(layers, "/D")] + document.get_items(layers, "/Configs"):
        name = document.get(configuration, "/Name")
        if not name or name in names:
            yield "layer configuration without a name of its own"
        names.add(name)
        if "/AS" in (configuration or {}):
            yield "layers that switch themselves"
        if not groups <= set(re.findall(r"\d+ \d+ R", json.dumps(document.get(configuration, "/Order")))):
            yield "layers that no list shows"


def find_catalog_faults(document):
    catalog = document.get(document.objects["trailer"], "/Root")
    form = document.get(catalog, "/AcroForm") or {}
    if "/XFA" in form or document.get(form, "/NeedAppearances"):
        yield "form with XFA or NeedAppearances"
    for key in ("/Requirements", "/AA", "/NeedsRendering"):
        if key in catalog:
            yield f"catalog with {key}"
    for key in ("/AlternatePresentations", "/JavaScript"):
        if key in (document.get(catalog, "/Names") or {}):
            yield f"names with {key}"


def find_attachment_faults(document, part):
    listed = set()
    for _, value in document.walk():
        if isinstance(value, dict) and "/AF" in value:
            listed |= set(re.findall(r"\d+ \d+ R", json.dumps(document.get(value, "/AF"))))
    for number, value in document.objects.items():
        file = document.get(value, "/EF", "/F") if isinstance(value, dict) else None
        if not file:
            continue
        if "/F" not in value or "/UF" not in value:
            yield f"{number}: file without a name"
        if part == 3 and ("/AFRelationship" not in value or number not in listed):
            yield f"{number}: file without a relationship"
        if part == 3 and "/Subtype" not in file:
            yield f"{number}: file without a type"
        if part == 2 and b"pdfaid" not in document.get_content(value["/EF"]["/F"] if isinstance(value["/EF"], dict) else ""):
            yield f"{number}: attachment that is no PDF/A"
