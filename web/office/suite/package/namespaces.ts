/** The namespaces of office packages, under the names that their standards publish. */

export const TRANSITIONAL_ROOT = 'http://schemas.openxmlformats.org/';
export const STRICT_ROOT = 'http://purl.oclc.org/ooxml/';

export const NS = Object.freeze({
  rel: `${TRANSITIONAL_ROOT}officeDocument/2006/relationships`,
  strictRel: `${STRICT_ROOT}officeDocument/relationships`,
  pkg: `${TRANSITIONAL_ROOT}package/2006/relationships`,
  ct: `${TRANSITIONAL_ROOT}package/2006/content-types`,
  mc: `${TRANSITIONAL_ROOT}markup-compatibility/2006`,
  xml: 'http://www.w3.org/XML/1998/namespace',
  xmlns: 'http://www.w3.org/2000/xmlns/',
  w: `${TRANSITIONAL_ROOT}wordprocessingml/2006/main`,
  p: `${TRANSITIONAL_ROOT}presentationml/2006/main`,
  a: `${TRANSITIONAL_ROOT}drawingml/2006/main`,
  s: `${TRANSITIONAL_ROOT}spreadsheetml/2006/main`,
});

/** What documents mean by a prefix: the declaration that an element gets when it is cut out of one that lacks it. */
export const KNOWN_NS = Object.freeze({
  a: NS.a,
  r: NS.rel,
  w: NS.w,
  p: NS.p,
  mc: NS.mc,
  wp: `${TRANSITIONAL_ROOT}drawingml/2006/wordprocessingDrawing`,
  xdr: `${TRANSITIONAL_ROOT}drawingml/2006/spreadsheetDrawing`,
  c: `${TRANSITIONAL_ROOT}drawingml/2006/chart`,
  wp14: 'http://schemas.microsoft.com/office/word/2010/wordprocessingDrawing',
  dsp: 'http://schemas.microsoft.com/office/drawing/2008/diagram',
  a14: 'http://schemas.microsoft.com/office/drawing/2010/main',
  a16: 'http://schemas.microsoft.com/office/drawing/2014/main',
  c14: 'http://schemas.microsoft.com/office/drawing/2007/8/2/chart',
  c16: 'http://schemas.microsoft.com/office/drawing/2014/chart',
  x14: 'http://schemas.microsoft.com/office/spreadsheetml/2009/9/main',
  xm: 'http://schemas.microsoft.com/office/excel/2006/main',
  x14ac: 'http://schemas.microsoft.com/office/spreadsheetml/2009/9/ac',
  v: 'urn:schemas-microsoft-com:vml',
  o: 'urn:schemas-microsoft-com:office:office',
  x: 'urn:schemas-microsoft-com:office:excel',
});

/** The Strict counterparts of the namespaces that most parts are written in. */
export const STRICT_MAIN = new Map<string | null, string>([
  [`${STRICT_ROOT}wordprocessingml/main`, NS.w],
  [`${STRICT_ROOT}presentationml/main`, NS.p],
  [`${STRICT_ROOT}drawingml/main`, NS.a],
  [`${STRICT_ROOT}spreadsheetml/main`, NS.s],
  [NS.strictRel, NS.rel],
]);

/** A main namespace under its Transitional name, whichever of the two the document uses. */
export const foldNamespace = (namespace: string | null): string | null => STRICT_MAIN.get(namespace) ?? namespace;

/** The names of an element or attribute as they are compared: "{namespace}local". */
export const clarkName = (namespace: string | null, localName: string): string => `{${namespace ?? ''}}${localName}`;
