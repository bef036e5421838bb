# Prints the annotations of `qpdf --json=1`, a line for each, with what all have left out.
import json, sys

COMMON = {'/Type': '/Annot', '/Contents': 'Größe', '/NM': 'first', '/F': 4, '/CA': 0.5, '/StructParent': 3}
MARKUP = {'/T': 'Ada', '/Subj': 'Maß', '/C': [1, 0, 0]}


def show(value):
    if isinstance(value, dict):
        return '<<' + ' '.join(f'{key[1:]} {show(value[key])}' for key in sorted(value)) + '>>'
    return '[' + ' '.join(map(show, value)) + ']' if isinstance(value, list) else str(value)


for item in json.load(sys.stdin)['objects'].values():
    if isinstance(item, dict) and item.get('/Type') == '/Annot':
        known = COMMON | MARKUP if '/Subj' in item else COMMON
        assert known.items() <= item.items(), item
        own = {key: item[key] for key in item.keys() - known.keys() - {'/Subtype', '/AP', '/P', '/Rect'}}
        print(item['/Subtype'], show(own))
