import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import * as XLSX from '@e965/xlsx';
import { expect, test } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { convertOffice } from '../../../../test/support/libreoffice.ts';
import { deckFile } from '../../../../test/support/office-files.ts';
import type { ChartObject, DrawingObject } from '../drawing/model.ts';
import { writeObjects } from '../drawing/write/objects.ts';
import { writeContext } from '../drawing/write/part-context.ts';
import { formats } from '../package/formats.ts';
import { KNOWN_NS, NS } from '../package/namespaces.ts';
import { open } from '../package/source-package.ts';
import { write } from '../package/zip.ts';
import { savePackage } from '../source/save-package.ts';
import { autoColor } from './colors.ts';
import { chartIn } from './document-charts.ts';
import { sample, setCategory, syncV2 } from './kinds.ts';
import { type ChartRecord, KINDS } from './model.ts';
import { readChart } from './read.ts';
import { scaleFor } from './scale.ts';

const SLIDE = 'ppt/slides/slide1.xml';

const ofKind = (kind: string): ChartRecord => {
  const chart = { ...sample(), kind, title: `A ${kind} & more`, labels: true };
  return syncV2(chart, 'col');
};

/** Puts charts on the first slide of a deck. */
async function deckWith(objects: readonly DrawingObject[]): Promise<string> {
  const pkg = await open(readFileSync(await deckFile()));
  const { files } = savePackage({
    pkg,
    doc: {},
    format: formats.pptx!,
    parts: [
      {
        name: SLIDE,
        source: SLIDE,
        changed: true,
        write: (rels, session) =>
          writeObjects(
            pkg.text(SLIDE) ?? '',
            objects,
            writeContext({ session, rels, vocabulary: 'p', media: new Map(), from: { pkg, part: SLIDE } }),
          ),
      },
    ],
  });
  const file = join(tempDir(), 'charts.pptx');
  writeFileSync(file, new Uint8Array(await (await write(files)).arrayBuffer()));
  return file;
}

test('charts of every kind are written so that others and we read them again', async () => {
  const objects = KINDS.map(([kind], i): ChartObject => ({
    kind: 'chart',
    id: String(i + 10),
    name: kind,
    x: 5 * i,
    y: 5 * i,
    w: 300,
    h: 200,
    part: '',
    chart: ofKind(kind),
  }));
  const file = await deckWith(objects);
  const own = await open(readFileSync(file));
  const [converted = ''] = await convertOffice([file], 'odp');
  const theirs = await open(readFileSync((await convertOffice([converted], 'pptx'))[0] ?? ''));
  for (const pkg of [own, theirs]) {
    const parts = pkg.names.filter((name) => /charts\/chart\d*\.xml$/.test(name));
    const read = new Map(parts.map((part) => [chartIn(pkg, part)?.title, chartIn(pkg, part)]));
    for (const [kind] of KINDS) {
      const chart = read.get(`A ${kind} & more`);
      expect(chart?.kind, kind).toBe(kind);
      const wanted = ofKind(kind).series.map(({ vals }) => vals);
      // LibreOffice keeps a pie's first series alone.
      expect(chart?.series.map(({ vals }) => vals).slice(0, kind === 'pie' ? 1 : 3), kind).toEqual(
        wanted.slice(0, kind === 'pie' ? 1 : 3),
      );
    }
  }
  const book = own.names.find((name) => name.endsWith('.xlsx')) ?? '';
  const rows: unknown[][] = XLSX.utils.sheet_to_json(XLSX.read(own.bytes(book)!).Sheets['Sheet1']!, { header: 1 });
  expect(rows[1]).toEqual(['Category 1', 4.3, 2.4, 2]);
});

test('a change of kind leaves one group, and the colours of a style are those of its theme', () => {
  const chart = ofKind('col');
  chart.groups?.push({ si: [2], type: 'line', second: true });
  chart.groups?.[0]?.si.splice(2);
  chart.kind = 'pie';
  syncV2(chart, 'col');
  expect(chart.groups).toMatchObject([{ type: 'pie', si: [0, 1, 2] }]);
  expect(chart.pieColors).toHaveLength(4);
  chart.series.pop();
  expect(syncV2(chart).groups?.[0]?.si).toEqual([0, 1]);
  expect([autoColor(0, 3, 1), autoColor(2, 3, 1), autoColor(0, 5)]).toEqual(['#3F3F3F', '#D9D9D9', autoColor(0, 1, 2)]);
});

test('a line that a file gives only a width has the colour of its series', () => {
  const chart = readChart(
    `<c:chartSpace xmlns:c="${KNOWN_NS.c}" xmlns:a="${NS.a}"><c:chart><c:plotArea><c:lineChart><c:ser><c:idx val="1"/>` +
      '<c:spPr><a:ln w="25400"/></c:spPr></c:ser></c:lineChart></c:plotArea></c:chart></c:chartSpace>',
  );
  expect(chart?.series[0]).toMatchObject({ color: autoColor(1, 1), line: { c: autoColor(1, 1), w: 2 } });
});

test('points keep x values of their own, and those that stand at a category follow it', () => {
  const chart = ofKind('col');
  chart.cats = ['1', '2', '3', '4'];
  chart.series[0]!.xs = [1, 20, 30, 40];
  chart.kind = 'scatter';
  syncV2(chart, 'col');
  setCategory(chart, 0, '0.5');
  setCategory(chart, 1, '2.5');
  expect(syncV2(chart).series.map(({ xs }) => xs)).toEqual([
    [0.5, 20, 30, 40],
    [0.5, 2.5, 3, 4],
    [0.5, 2.5, 3, 4],
  ]);
});

test.each([
  { values: [0, 12, 30], ticks: [0, 10, 20, 30, 40] },
  { values: [-6, 28], ticks: [-10, 0, 10, 20, 30] },
  { values: [1000, 1010], ticks: [995, 1000, 1005, 1010, 1015] },
  { values: [5], ticks: [0, 2, 4, 6] },
  { values: [], ticks: [0, 0.5, 1, 1.5] },
  { values: [3, 900], axis: { log: 10 }, ticks: [1, 10, 100, 1000] },
])('an axis for $values has round marks', ({ values, axis = {}, ticks }) => {
  expect(scaleFor(values, axis, 5).ticks).toEqual(ticks);
});

test('a chart whose file claims more points than any has is left out', async () => {
  const pkg = await open(
    readFileSync(
      await deckWith([{ kind: 'chart', id: '9', name: '', x: 0, y: 0, w: 9, h: 9, part: '', chart: sample() }]),
    ),
  );
  const part = pkg.names.find((name) => name.includes('charts/')) ?? '';
  const text = (pkg.text(part) ?? '').replace('<c:ptCount val="4"/>', '<c:ptCount val="4000000000"/>');
  expect(chartIn({ ...pkg, text: () => text, rels: () => [] } as unknown as typeof pkg, part)).toBe(null);
});
