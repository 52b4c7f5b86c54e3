// Turns the standard's preset shapes into the table that the office apps draw from:
//   node scripts/data/preset-shapes.ts presetShapeDefinitions.xml
// The file lies in poi.jar of Debian's package libapache-poi-java.
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { parse, type XmlElement } from '../../web/office/suite/package/xml-tree.ts';
import { ROOT } from '../build/tree.ts';

const OUT = 'web/office/suite/drawing/geometry/preset-table.ts';
/**
 * An element name that is not a key here becomes "?" in `paths`, so a gap in this map shows up in
 * the written table.
 */
const LETTERS: Record<string, string> = {
  moveTo: 'M',
  lnTo: 'L',
  cubicBezTo: 'C',
  quadBezTo: 'Q',
  arcTo: 'A',
  close: 'Z',
};

const child = (element: XmlElement, name: string) => element.children.find(({ localName }) => localName === name);
/**
 * A missing list counts as an empty one, so a shape without, say, `gdLst` gets an empty field
 * instead of stopping the run.
 */
const all = (element: XmlElement | undefined, name: string) =>
  element?.children.filter(({ localName }) => localName === name) ?? [];
/**
 * A missing attribute, or a missing element, still fills its places with "-". The number of values
 * therefore stays fixed and each can be told by its position: a shape without `rect` gives "- - -
 * -".
 */
const values = (element: XmlElement | undefined, ...names: string[]) =>
  names.map((name) => element?.getAttribute(name) ?? '-').join(' ');

function guides(shape: XmlElement): string {
  // Runs of white space in a formula shrink to one space, since spaces part the name and the
  // operands, and commas part the guides.
  return all(child(shape, 'gdLst'), 'gd')
    .map((guide) => `${guide.getAttribute('name')} ${guide.getAttribute('fmla')?.trim().replace(/\s+/g, ' ')}`)
    .join(',');
}

function handles(shape: XmlElement): string {
  return (child(shape, 'ahLst')?.children ?? [])
    .map((handle) => {
      const pos = values(child(handle, 'pos'), 'x', 'y');
      return handle.localName === 'ahXY'
        ? `xy ${values(handle, 'gdRefX', 'minX', 'maxX', 'gdRefY', 'minY', 'maxY')} ${pos}`
        : `polar ${values(handle, 'gdRefAng', 'minAng', 'maxAng', 'gdRefR', 'minR', 'maxR')} ${pos}`;
    })
    .join(',');
}

function paths(shape: XmlElement): string {
  return all(child(shape, 'pathLst'), 'path')
    .map((path) => {
      const commands = path.children.map((command) => {
        // Points are child elements, while an arc carries its four values as attributes. A
        // `moveTo` with the point l, t gives "M l t", and an `arcTo` gives "A" with its two radii
        // and two angles.
        const points = command.children.map((point) => values(point, 'x', 'y'));
        const arc = command.localName === 'arcTo' ? [values(command, 'wR', 'hR', 'stAng', 'swAng')] : [];
        return [LETTERS[command.localName] ?? '?', ...points, ...arc].join(' ');
      });
      return `${values(path, 'w', 'h', 'fill', 'stroke')} ${commands.join(' ')}`;
    })
    .join(',');
}

const [file] = process.argv.slice(2);
if (!file) throw new Error('Name the file with the definitions');
const rows = parse(readFileSync(file, 'utf8')).children.map((shape) => {
  const sites = all(child(shape, 'cxnLst'), 'cxn').map(
    (site) => `${values(site, 'ang')} ${values(child(site, 'pos'), 'x', 'y')}`,
  );
  const text = values(child(shape, 'rect'), 'l', 't', 'r', 'b');
  // The order of the fields is the format of a row. "|" parts the fields, "," the entries of a
  // list, and a space the values within an entry.
  return [shape.localName, guides(shape), handles(shape), sites.join(','), text, paths(shape)].join('|');
});
writeFileSync(
  join(ROOT, OUT),
  `/**
 * The preset shapes of ECMA-376, as scripts/data/preset-shapes.ts writes them. A row holds the shape's name, its guides, its
 * handles, its connection sites, its text rectangle and its paths; "-" is what the standard leaves out.
 */
export const PRESET_TABLE = \`
${[...new Set(rows)].join('\n')}
\`;
`,
);
