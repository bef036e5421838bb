#!/usr/bin/python3
"""Writes the schemas of invoices in resources/main/zugferd out of src/metadata/invoices/ElementTables.cpp."""
import pathlib
import re

ROOT = pathlib.Path(__file__).parent.parent
TABLES = (ROOT / 'src/metadata/invoices/ElementTables.cpp').read_text()
TARGET = ROOT / 'resources/main/zugferd'

STANDARD = 'urn:un:unece:uncefact:data:standard:'
NAMESPACES = {'rsm': ('urn:ferd:CrossIndustryDocument:invoice:1p0', 'ZUGFeRD1p0.xsd')}
for prefix, name in (('ram', 'ReusableAggregateBusinessInformationEntity:12'), ('qdt', 'QualifiedDataType:12'),
                     ('udt', 'UnqualifiedDataType:15')):
    NAMESPACES[prefix] = (STANDARD + name, f'ZUGFeRD1p0_{name.replace(":", "_")}.xsd')

IDENTIFIERS = 'ID GlobalID TaxID ShipmentID MandateID LanguageID ProfileID AnyID'
CODES = 'PlainCode SubjectCode ContentCode TransportCode CharacteristicCode ClassificationCode CurrencyCode'
LISTED = 'DocumentType ReferencedDocumentType ReferenceType DeliveryType PaymentType TaxType TaxCategory ChargeReason ' \
    'CountryCode'
VALUES = {'Text': 'udt:TextType', 'Number': 'udt:NumericType', 'Packages': 'udt:QuantityType',
          'Quantity': 'udt:QuantityType', 'Amount': 'udt:AmountType', 'Date': 'udt:DateTimeType',
          'PlainDate': 'qdt:DateTimeType', 'Indicator': 'udt:IndicatorType'}
VALUES |= {name: 'udt:IDType' for name in IDENTIFIERS.split()}
VALUES |= {name: 'udt:CodeType' for name in CODES.split()}
VALUES |= {name: 'qdt:CodeType' for name in LISTED.split()}


def simple(name, base, *attributes):
    """An element with text and attributes."""
    rows = ''.join(f'\n        <xs:attribute name="{attribute}" type="{kind}"/>' for attribute, kind in attributes)
    end = f'>{rows}\n      </xs:extension>' if rows else '/>'
    return f'''  <xs:complexType name="{name}">
    <xs:simpleContent>
      <xs:extension base="{base}"{end}
    </xs:simpleContent>
  </xs:complexType>
'''


def sequence(name, children):
    rows = ''.join(f'      <xs:element name="{child}" type="{kind}"{often}/>\n' for child, kind, often in children)
    return f'''  <xs:complexType name="{name}">
    <xs:sequence>
{rows}    </xs:sequence>
  </xs:complexType>
'''


def write(prefix, imports, body):
    uri, file = NAMESPACES[prefix]
    declarations = ''.join(f'\n    xmlns:{other}="{NAMESPACES[other][0]}"' for other in [prefix, *imports])
    lines = ''.join('  <xs:import namespace="%s"\n      schemaLocation="%s"/>\n' % NAMESPACES[other]
                    for other in imports)
    (TARGET / file).write_text(f'''<?xml version="1.0" encoding="UTF-8"?>
<!-- Written by tools/MakeInvoiceSchemas.py. -->
<xs:schema xmlns:xs="http://www.w3.org/2001/XMLSchema"{declarations}
    targetNamespace="{uri}" elementFormDefault="qualified">
{lines}{body}</xs:schema>
''')


elements = {}
for name, rows in re.findall(r'SChild (\w+)Children\[\] = \{\n(.*?)\n\};', TABLES, re.S):
    # A child that stands in several places has a row for each.
    children = {}
    for child, kind, occurrence in re.findall(r'\{u"(\w+)",\s*(\w+),\s*(\w+),', rows):
        often = '' if occurrence in ('One', 'Optional') else ' maxOccurs="unbounded"'
        children[child] = (child, VALUES.get(kind, f'ram:{kind}Type'), ' minOccurs="0"' + often)
    elements[name] = list(children.values())
assert len(elements) == TABLES.count('return') - 1

TARGET.mkdir(parents=True, exist_ok=True)
parts = [(child, kind, '') for child, kind, _ in elements.pop('Invoice')]
write('rsm', ['ram'], '  <xs:element name="CrossIndustryDocument" type="rsm:InvoiceType"/>\n' +
      sequence('InvoiceType', parts))
write('ram', ['qdt', 'udt'], ''.join(sequence(f'{name}Type', rows) for name, rows in elements.items()))
write('qdt', [], simple('CodeType', 'xs:token') + '''  <xs:simpleType name="DateTimeType">
    <xs:union memberTypes="xs:dateTime xs:date"/>
  </xs:simpleType>
''')
write('udt', [], '''  <xs:simpleType name="UnitType">
    <xs:restriction base="xs:token">
      <xs:minLength value="1"/>
      <xs:maxLength value="3"/>
    </xs:restriction>
  </xs:simpleType>
  <!-- Some validators take a point alone for a number. -->
  <xs:simpleType name="DecimalType">
    <xs:restriction base="xs:decimal">
      <xs:pattern value=".*[0-9].*"/>
    </xs:restriction>
  </xs:simpleType>
''' + simple('TextType', 'xs:string') + simple('NumericType', 'udt:DecimalType') +
      simple('QuantityType', 'udt:DecimalType', ('unitCode', 'udt:UnitType')) +
      simple('AmountType', 'udt:DecimalType', ('currencyID', 'xs:token')) +
      simple('IDType', 'xs:token', ('schemeID', 'xs:token'), ('schemeAgencyID', 'xs:token')) +
      simple('CodeType', 'xs:token', ('listID', 'xs:token'), ('listVersionID', 'xs:token')) +
      simple('DateStringType', 'xs:string', ('format', 'xs:string')) +
      sequence('DateTimeType', [('DateTimeString', 'udt:DateStringType', '')]) +
      sequence('IndicatorType', [('Indicator', 'xs:boolean', '')]))
