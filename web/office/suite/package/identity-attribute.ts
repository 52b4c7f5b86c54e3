import { foldNamespace, KNOWN_NS, NS } from './namespaces.ts';
import type { XmlElement } from './xml-tree.ts';

/** An id by which objects of a document refer to each other. */
export interface IdentityRecord {
  /** The id space, such as "shape" or "bookmark". */
  kind: string;
  /** The part within which the id is unique, or a wider realm such as "document". */
  scope: string;
  /** In numeric form where the attribute writes it with a prefix or in hexadecimal. */
  id: string;
  /** The attribute defines the object; otherwise it refers to one. */
  definition: boolean;
  /** Written before the number. */
  prefix?: string;
  /** The attribute's value as it was. */
  literal?: string;
  /** The number of hexadecimal digits. */
  hex?: number;
}

type Read = Omit<IdentityRecord, 'scope' | 'definition'> | null;

interface Rule {
  /** Attribute and element, by local name; "*" is any element. */
  attributes: string;
  elements: string | RegExp;
  except?: string;
  /** The element's namespace, in its Transitional form; absent for any. */
  namespaces?: readonly string[];
  /** Without a scope, the part is the scope. */
  scope?: string;
  /** The elements that define; all of them without it, and none where it is "". */
  definedBy?: string;
  /** The kind, or what the value tells. */
  kind: string | ((value: string, element: XmlElement) => Read);
}

const { w, p, s } = NS;
const { v, o } = KNOWN_NS;

function controlName(value: string): Read {
  const [, stem = value, digits = ''] = /^(.*?)(\d+)$/s.exec(value) ?? [];
  const prefix = digits ? stem : `${value}_`;
  return { kind: `controlName:${prefix}`, id: digits || '0', prefix, literal: value };
}

function hexadecimal(value: string): Read {
  if (!/^[\da-f]{8}$/i.test(value)) return null;
  return { kind: 'nsid', id: String(Number.parseInt(value, 16)), hex: 8, literal: value };
}

function vmlType(value: string, mark = ''): Read {
  const name = value.slice(mark.length);
  const [, digits] = /^_x0000_t(\d+)$/.exec(name) ?? [];
  if (digits === undefined) return { kind: 'vmlType', id: name, prefix: mark };
  return { kind: 'vmlType:_x0000_t', id: digits, prefix: `${mark}_x0000_t` };
}

function vmlShape(value: string): Read {
  const [, stem = '', digits] = /^(_x0000_[a-z])(\d+)$/.exec(value) ?? [];
  return digits === undefined
    ? { kind: 'vml', id: value, prefix: '' }
    : { kind: `vml:${stem}`, id: digits, prefix: stem };
}

const REVISIONS = /^(?:ins|del|moveFrom|moveTo|\w*PrChange|numberingChange|cellIns|cellDel|cellMerge)$/;
const BUILDS = 'cTn bldP bldDgm bldOleChart bldGraphic';
const byElement = (value: string, { localName }: XmlElement): Read => ({ kind: localName, id: value });
const controlId = (value: string, { parentNode }: XmlElement): Read =>
  parentNode?.localName === 'sdtPr' ? { kind: 'control', id: value } : null;

const SPREADSHEET = { elements: '*', namespaces: [s] };
const NUMBERING = { namespaces: [w], scope: 'numbering' };

/** The first rule that gives an identity holds. */
const RULES: readonly Rule[] = [
  { attributes: 'name', elements: 'control', namespaces: [w], scope: 'document', kind: controlName },
  { ...NUMBERING, attributes: 'val', elements: 'nsid', kind: hexadecimal },
  { attributes: 'id', elements: 'shapetype', namespaces: [v], kind: (value) => vmlType(value) },
  {
    attributes: 'type',
    elements: '*',
    namespaces: [v],
    definedBy: '',
    kind: (value) => (value.startsWith('#') ? vmlType(value, '#') : null),
  },
  { attributes: 'id spid', elements: '*', namespaces: [v], kind: vmlShape },
  { attributes: 'ShapeID shapeid', elements: 'OLEObject', namespaces: [o], definedBy: '', kind: vmlShape },
  { attributes: 'ShapeID shapeid', elements: 'control', namespaces: [w], definedBy: '', kind: vmlShape },
  {
    attributes: 'id',
    elements: 'docPr',
    scope: 'document',
    kind: (value, { namespaceURI }) =>
      namespaceURI?.includes('wordprocessingDrawing') ? { kind: 'docPr', id: value } : null,
  },
  { attributes: 'id', elements: 'cNvPr', kind: 'shape' },
  { attributes: 'id', elements: 'cTn', namespaces: [p], kind: 'timing' },
  { attributes: 'val', elements: 'tn', namespaces: [p], definedBy: '', kind: 'timing' },
  { attributes: 'spid', elements: '*', except: 'oleObj', namespaces: [p], definedBy: '', kind: 'shape' },
  { attributes: 'id', elements: 'stCxn endCxn', definedBy: '', kind: 'shape' },
  { attributes: 'grpId', elements: BUILDS, namespaces: [p], definedBy: BUILDS.slice(4), kind: 'build' },
  {
    attributes: 'id',
    elements: 'bookmarkStart bookmarkEnd',
    namespaces: [w],
    definedBy: 'bookmarkStart',
    kind: 'bookmark',
  },
  { attributes: 'id', elements: 'permStart permEnd', namespaces: [w], definedBy: 'permStart', kind: 'permission' },
  { attributes: 'id', elements: REVISIONS, namespaces: [w], scope: 'document', kind: 'revision' },
  {
    attributes: 'id',
    elements: 'sldId sldMasterId sldLayoutId',
    namespaces: [p],
    scope: 'presentation',
    kind: byElement,
  },
  { ...SPREADSHEET, attributes: 'sheetId', scope: 'workbook', definedBy: 'sheet', kind: 'sheet' },
  { ...SPREADSHEET, attributes: 'cacheId', scope: 'workbook', definedBy: 'pivotCache', kind: 'cache' },
  { ...NUMBERING, attributes: 'val', elements: 'numId abstractNumId', definedBy: '', kind: byElement },
  { ...NUMBERING, attributes: 'numId', elements: 'num', kind: 'numId' },
  { ...NUMBERING, attributes: 'abstractNumId', elements: 'abstractNum', kind: 'abstractNumId' },
  {
    ...NUMBERING,
    attributes: 'numPicBulletId val',
    elements: 'numPicBullet lvlPicBulletId',
    definedBy: 'numPicBullet',
    kind: 'numPicBulletId',
  },
  { attributes: 'val', elements: 'id', namespaces: [w], scope: 'document', kind: controlId },
  { ...SPREADSHEET, attributes: 'dxfId', scope: 'styles', definedBy: '', kind: 'dxf' },
];

const rulesByAttribute = new Map<string, Rule[]>();
for (const rule of RULES) {
  for (const attribute of rule.attributes.split(' ')) {
    rulesByAttribute.set(attribute, [...(rulesByAttribute.get(attribute) ?? []), rule]);
  }
}

const names = (list: string, name: string): boolean => list.split(' ').includes(name);

function applies({ elements, except, namespaces }: Rule, element: XmlElement): boolean {
  const { localName } = element;
  const named = elements instanceof RegExp ? elements.test(localName) : elements === '*' || names(elements, localName);
  if (!named || localName === except) return false;
  return !namespaces || namespaces.includes(foldNamespace(element.namespaceURI) ?? '');
}

/** What an attribute identifies, if anything. `part` is the part that holds it. */
export function identityAttribute(
  element: XmlElement,
  attribute: { localName: string; value: string },
  part: string,
): IdentityRecord | null {
  for (const rule of rulesByAttribute.get(attribute.localName) ?? []) {
    if (!applies(rule, element)) continue;
    const { kind, scope = part, definedBy } = rule;
    const read = typeof kind === 'string' ? { kind, id: attribute.value } : kind(attribute.value, element);
    if (!read) continue;
    return { ...read, scope, definition: definedBy === undefined || names(definedBy, element.localName) };
  }
  return null;
}
