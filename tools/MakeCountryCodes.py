#!/usr/bin/python3
"""Writes the codes of countries, currencies and languages that invoices know, out of Debian's iso-codes."""
import json
import pathlib
import textwrap

SOURCE = pathlib.Path("/usr/share/iso-codes/json")
TARGET = pathlib.Path(__file__).parent.parent / "src/metadata/invoices/CountryCodes.inc"

lists = [("Countries", "3166-1", "alpha_2"), ("Currencies", "4217", "alpha_3"), ("Languages", "639-2", "alpha_2")]
text = "// Written by tools/MakeCountryCodes.py.\n"
for name, standard, key in lists:
    rows = json.loads((SOURCE / f"iso_{standard}.json").read_text())[standard]
    codes = " ".join(sorted(row[key] for row in rows if key in row))
    lines = "\n".join(f'    "{line} "' for line in textwrap.wrap(codes, 110))
    text += f"constexpr auto {name} = MakeCodes(\n{lines});\n"
TARGET.write_text(text)
