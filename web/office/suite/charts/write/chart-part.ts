import { equal } from '../../core/data.ts';
import type { ChartObject } from '../../drawing/model.ts';
import { kid } from '../../drawing/read/elements.ts';
import { fragment } from '../../package/fragment.ts';
import { NS } from '../../package/namespaces.ts';
import type { OutputSession } from '../../package/output.ts';
import { copyOwnPart } from '../../package/own-parts.ts';
import { relative } from '../../package/part-names.ts';
import { relationshipType } from '../../package/relationships.ts';
import type { SourcePackage } from '../../package/source-package.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import type { PartPlace } from '../../source/origins.ts';
import { chartIn, homeOf } from '../document-charts.ts';
import type { ChartRecord } from '../model.ts';
import { chartXml } from './chart-xml.ts';
import { type SeriesRefs, withData } from './data-workbook.ts';
import { chartWorkbook, refsIn } from './workbook.ts';

const TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml';
const SHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

const dataOf = ({ cats, series }: ChartRecord) => [
  cats,
  series.map(({ name, vals, xs, sizes }) => [name, vals, xs, sizes]),
];

/** The old text as it reads in the new part, which gets the pictures, drawings and styles that it leads to. */
function carried(text: string, { pkg, part }: PartPlace, owner: string, { writer }: OutputSession): string {
  const root = parse(text);
  const data = kid(root, 'externalData');
  const own = data ? patch(placed(root).text, [{ ...placed(data), value: '' }]) : text;
  for (const { type, part: style } of pkg.rels(part)) {
    const copy =
      /\/chart(?:Color)?Style$/.test(type ?? '') && pkg.has(style ?? '') ? copyOwnPart(writer, pkg, style ?? '') : null;
    if (copy !== null) writer.rels(owner).add(type ?? '', relative(owner, copy));
  }
  return writer.emit(fragment(parse(own), { pkg, part }), owner);
}

interface DataPart {
  workbook: string;
  refs: (place: number) => SeriesRefs;
}

/** Puts the chart's data into a workbook within the document: its own one, as long as that can hold them. */
function putData(
  chart: ChartRecord,
  before: ChartRecord | null,
  from: { pkg: SourcePackage; part: string } | null,
  folder: string,
  session: OutputSession,
): DataPart {
  const { writer } = session;
  const type = from?.pkg.type(from.part) ?? SHEET_TYPE;
  if (from && before && equal(dataOf(before), dataOf(chart))) {
    // Another chart may have been copied from the same one.
    const kept = copyOwnPart(writer, from.pkg, from.part);
    if (kept !== null) return { workbook: session.use(kept), refs: (place) => chart.series[place]?.refs ?? {} };
  }
  const changed = from && before ? withData(from.pkg.bytes(from.part) ?? new Uint8Array(), chart, before) : null;
  const workbook = session.use(writer.name(`${folder}/embeddings`, 'Workbook', 'xlsx'));
  session.put(workbook, changed?.bytes ?? chartWorkbook(chart), changed ? type : SHEET_TYPE);
  return { workbook, refs: (place) => (changed ? (changed.refs[place] ?? {}) : refsIn(chart, place)) };
}

/**
 * Writes an edited or new chart as a part of its own, and gives that part's name. `folder` is the document's own, as "ppt".
 * In a spreadsheet the data stand in its cells; other documents have them in a workbook inside.
 */
export function putChart(
  object: ChartObject,
  session: OutputSession,
  folder: string,
  pkg: SourcePackage | null,
): string {
  const chart = object.chart as ChartRecord;
  const { writer } = session;
  const home = homeOf(object, pkg);
  const text = (object.part && home?.text(object.part)) || null;
  const before = text !== null && home ? chartIn(home, object.part) : null;
  const name = session.use(writer.name(`${folder}/charts`, 'chart', 'xml'));
  const rels = session.rels(name);
  const old = text !== null && home ? carried(text, { pkg: home, part: object.part }, rels.owner, session) : null;
  const inCells = folder === 'xl';
  const book = home
    ?.rels(object.part)
    .find(
      ({ type, part }) => relationshipType(type)?.endsWith('/package') && part !== undefined && home.has(part),
    )?.part;
  const data = inCells
    ? null
    : putData(chart, before, home && book !== undefined ? { pkg: home, part: book } : null, folder, session);
  const refs = data?.refs ?? ((place: number) => chart.series[place]?.refs ?? {});
  const workbook = data && rels.add(`${NS.rel}/package`, `/${data.workbook}`);
  session.put(name, chartXml(chart, { text: old, before, refs, ...(workbook && { workbook }) }), TYPE);
  return name;
}
