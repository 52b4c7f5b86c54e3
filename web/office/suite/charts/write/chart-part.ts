import { equal } from '../../core/data.ts';
import type { ChartObject } from '../../drawing/model.ts';
import { NS } from '../../package/namespaces.ts';
import type { OutputSession } from '../../package/output.ts';
import type { SourcePackage } from '../../package/source-package.ts';
import { chartIn } from '../document-charts.ts';
import type { ChartRecord } from '../model.ts';
import { chartXml } from './chart-xml.ts';
import { chartWorkbook, refsIn } from './workbook.ts';

const TYPE = 'application/vnd.openxmlformats-officedocument.drawingml.chart+xml';
const SHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';

const dataOf = ({ cats, series }: ChartRecord) => [
  cats,
  series.map(({ name, vals, xs, sizes }) => [name, vals, xs, sizes]),
];

/**
 * Writes an edited or new chart as a part of its own, and gives that part's name. `folder` is the document's own, as "ppt".
 * In a spreadsheet the data stand in its cells; other documents get a workbook inside, written anew when the data changed.
 */
export function putChart(
  object: ChartObject,
  session: OutputSession,
  folder: string,
  pkg: SourcePackage | null,
): string {
  const chart = object.chart as ChartRecord;
  const { writer } = session;
  const text = (object.part && pkg?.text(object.part)) || null;
  const before = text !== null && pkg ? chartIn(pkg, object.part) : null;
  const name = session.use(writer.name(`${folder}/charts`, 'chart', 'xml'));
  const rels = session.rels(name);
  const inCells = folder === 'xl';
  const oldBook = pkg
    ?.rels(object.part)
    .find(({ type, part }) => type?.endsWith('/package') && part !== undefined)?.part;
  const sameData = before !== null && equal(dataOf(before), dataOf(chart));

  let workbook: string | undefined;
  if (!inCells) {
    const kept = sameData && pkg && oldBook ? writer.carry(pkg, oldBook) : null;
    // Names of the file are taken, unless the session knows that this one is meant.
    const book = session.use(kept ?? writer.name(`${folder}/embeddings`, 'Workbook', 'xlsx'));
    if (kept === null) session.put(book, chartWorkbook(chart), SHEET_TYPE);
    workbook = rels.add(`${NS.rel}/package`, `/${book}`);
  }
  const refs = (place: number) =>
    inCells || (sameData && oldBook) ? (chart.series[place]?.refs ?? {}) : refsIn(chart, place);
  session.put(name, chartXml(chart, { text, before, refs, ...(workbook !== undefined && { workbook }) }), TYPE);
  return name;
}
