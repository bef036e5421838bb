"""What the official rules find in invoices: `OfficialRules.py RULES INVOICE...` prints a count and a name for each."""
import sys
from lxml import etree

SCHEMATRON = '{http://purl.oclc.org/dsdl/schematron}'
rules = etree.parse(sys.argv[1]).getroot()
namespaces = {node.get('prefix'): node.get('uri') for node in rules.iter(SCHEMATRON + 'ns')}
checks = [(etree.XPath(rule.get('context'), namespaces=namespaces),
           [(etree.XPath('boolean(%s)' % check.get('test'), namespaces=namespaces), check) for check in rule])
          for rule in rules.iter(SCHEMATRON + 'rule')]

for path in sys.argv[2:]:
    invoice = etree.parse(path)
    found = [(node.tag, check.text.strip()) for context, tests in checks for node in context(invoice)
             for test, check in tests if test(node) != (check.tag == SCHEMATRON + 'assert')]
    print(len(found), path)
    for tag, text in found:
        print(tag, ' '.join(text.split()), file=sys.stderr)
