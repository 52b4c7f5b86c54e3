/*
 * Checks charts on their way from record to file and back, and the arithmetic behind their
 * drawing: colours, labels, trends, scales and minor gridlines. Records come from `ofKind` or from
 * short XML strings, pass through `syncV2`, the reader or the writer, and are compared as plain
 * data. Two tests build real decks with `drawnDeck`, and the first also needs LibreOffice to
 * convert its deck there and back.
 */
import { readFileSync } from 'node:fs';
import * as XLSX from '@e965/xlsx';
import { expect, test } from 'vitest';
import { drawnDeck } from '../../../../test/support/browser/drawn-deck.ts';
import { convertOffice } from '../../../../test/support/libreoffice.ts';
import type { ChartObject } from '../drawing/model.ts';
import { KNOWN_NS, NS } from '../package/namespaces.ts';
import { open } from '../package/source-package.ts';
import { autoColor } from './colors.ts';
import { chartIn } from './document-charts.ts';
import { sample, setCategory, syncV2 } from './kinds.ts';
import { type ChartRecord, KINDS } from './model.ts';
import { labelText } from './paint/labels.ts';
import { readChart } from './read.ts';
import { minorTicks, scaleFor } from './scale.ts';
import { fitTrend, movingAverage } from './trend.ts';
import { chartXml } from './write/chart-xml.ts';

const ofKind = (kind: string): ChartRecord => {
  // The "&" in the title has to survive escaping in XML, and the title later serves as the key by
  // which a chart is found again.
  const chart = { ...sample(), kind, title: `A ${kind} & more`, labels: true };
  // The sample is a "col" chart, so naming that as the previous kind makes `syncV2` rebuild the
  // group for the other kinds and leave it alone for "col" itself.
  return syncV2(chart, 'col');
};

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
  const file = await drawnDeck(objects);
  const own = await open(readFileSync(file));
  const [converted = ''] = await convertOffice([file], 'odp');
  // The deck goes through LibreOffice twice, to ODP and back to PPTX, so `theirs` holds charts
  // that another program has read and written anew.
  const theirs = await open(readFileSync((await convertOffice([converted], 'pptx'))[0] ?? ''));
  for (const pkg of [own, theirs]) {
    const parts = pkg.names.filter((name) => /charts\/chart\d*\.xml$/.test(name));
    // Charts are looked up by title, because part names and their order need not be the same after
    // the conversion.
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
  // `header: 1` gives rows as arrays, with the series names in row 0. Row 1 is then the first
  // category with the first value of the three series: 4.3, 2.4 and 2.
  const rows: unknown[][] = XLSX.utils.sheet_to_json(XLSX.read(own.bytes(book)!).Sheets['Sheet1']!, { header: 1 });
  expect(rows[1]).toEqual(['Category 1', 4.3, 2.4, 2]);
});

test('a change of kind leaves one group, and the colours of a style are those of its theme', () => {
  const chart = ofKind('col');
  // Makes a combined chart by hand: the third series moves to a line group on the second axes, and
  // the bars keep places 0 and 1. The change to "pie" must fold both groups into one.
  chart.groups?.push({ si: [2], type: 'line', second: true });
  chart.groups?.[0]?.si.splice(2);
  chart.kind = 'pie';
  syncV2(chart, 'col');
  expect(chart.groups).toMatchObject([{ type: 'pie', si: [0, 1, 2] }]);
  expect(chart.pieColors).toHaveLength(4);
  // With the third series gone, place 2 points at nothing, and `syncV2` has to drop it from the
  // group even though the kind stays the same.
  chart.series.pop();
  expect(syncV2(chart).groups?.[0]?.si).toEqual([0, 1]);
  // Style 1 runs from dark to light grey, so the first of three lies at share 0 and the last at
  // share 1. Without a style, 2 is taken, where the count has no influence: 5 series or 1 give the
  // same first colour.
  expect([autoColor(0, 3, 1), autoColor(2, 3, 1), autoColor(0, 5)]).toEqual(['#3F3F3F', '#D9D9D9', autoColor(0, 1, 2)]);
});

test('a line that a file gives only a width has the colour of its series', () => {
  const chart = readChart(
    `<c:chartSpace xmlns:c="${KNOWN_NS.c}" xmlns:a="${NS.a}"><c:chart><c:plotArea><c:lineChart><c:ser><c:idx val="1"/>` +
      '<c:spPr><a:ln w="25400"/></c:spPr></c:ser></c:lineChart></c:plotArea></c:chart></c:chartSpace>',
  );
  // The colour follows `c:idx`, which is 1, and not the place in the list, which is 0. The width
  // is in EMU, 12,700 to a point, so 25400 is read as 2.
  expect(chart?.series[0]).toMatchObject({ color: autoColor(1, 1), line: { c: autoColor(1, 1), w: 2 } });
});

test('single points have labels of their own, and slices lie apart as their series says', () => {
  const label = (i: number, content: string) => `<c:dLbl><c:idx val="${i}"/>${content}</c:dLbl>`;
  const words = `<c:tx><c:rich><a:p><a:r><a:t>Best: </a:t></a:r><a:fld type="VALUE"><a:t>[Wert]</a:t></a:fld></a:p></c:rich></c:tx><c:showVal val="1"/>`;
  // Point 0 has its label deleted, point 1 brings its own words, and point 2 falls back on the
  // series' rule, which shows percentages.
  const labels = `<c:dLbls>${label(0, '<c:delete val="1"/>')}${label(1, words)}<c:showVal val="0"/><c:showPercent val="1"/></c:dLbls>`;
  const values = `<c:val><c:numLit><c:ptCount val="3"/>${[1, 2, 1].map((v, i) => `<c:pt idx="${i}"><c:v>${v}</c:v></c:pt>`).join('')}</c:numLit></c:val>`;
  const chart = readChart(
    `<c:chartSpace xmlns:c="${KNOWN_NS.c}" xmlns:a="${NS.a}"><c:chart><c:plotArea><c:pieChart><c:ser>` +
      `<c:explosion val="25"/>${labels}${values}</c:ser></c:pieChart></c:plotArea></c:chart></c:chartSpace>`,
  );
  const series = chart?.series[0];
  expect(series?.out).toBe(25);
  // The field's stored text "[Wert]" must give way to the real value, 2. The share 0.25 is that of
  // the last slice, 1 of 1 + 2 + 1.
  expect([0, 1, 2].map((i) => chart && series && labelText(chart, series, i, 0.25))).toEqual(['', 'Best: 2', '25%']);
});

test('points keep x values of their own, and those that stand at a category follow it', () => {
  const chart = ofKind('col');
  chart.cats = ['1', '2', '3', '4'];
  // The first x equals category "1" and the others match no category. The two series without x
  // values get 1 to 4 from `syncV2`.
  chart.series[0]!.xs = [1, 20, 30, 40];
  chart.kind = 'scatter';
  syncV2(chart, 'col');
  setCategory(chart, 0, '0.5');
  // Category 1 stood at 2, so the x values of 2 become 2.5, while the first series keeps its 20.
  // The `syncV2` that follows must not fill in lists that are already there.
  setCategory(chart, 1, '2.5');
  expect(syncV2(chart).series.map(({ xs }) => xs)).toEqual([
    [0.5, 20, 30, 40],
    [0.5, 2.5, 3, 4],
    [0.5, 2.5, 3, 4],
  ]);
});

// The values are those that another program gives for the same points.
test.each([
  [{ type: 'linear' }, 'y = 2.503x - 0.861', 0.9463],
  [{ type: 'linear', intercept: 5 }, 'y = 1.791x + 5', 0.921],
  [{ type: 'exp' }, 'y = 3.356e^0.199x', 0.9477],
  [{ type: 'log' }, 'y = 10.251ln(x) - 1.536', 0.7704],
  [{ type: 'power' }, 'y = 2.739x^0.911', 0.9652],
  [{ type: 'poly', order: 3 }, 'y = 0.024x³ - 0.321x² + 3.166x + 0.021', 0.9836],
] as const)('the trend %j has the curve %s', (trend, equation, rSquared) => {
  const points = [
    [1, 3],
    [2, 5.5],
    [3.5, 7],
    [5, 12],
    [7, 13],
    [8, 19],
    [10, 22],
    [12, 33],
  ] as const;
  const fitted = fitTrend(points, trend);
  // Turning the fixed text back into a number drops trailing zeros, so an intercept of "5.000"
  // reads as "5".
  const terms = fitted?.equation((value) => String(Number(value.toFixed(3)))) ?? [];
  // A term may carry a raised part in `up`, written here after "^". The powers of a polynomial
  // stand in the text itself, as in "x³".
  expect(terms.map(({ text, up }) => text + (up ? `^${up}` : '')).join('')).toBe(equation);
  expect(fitted?.rSquared).toBeCloseTo(rSquared, 3);
});

test('a trend needs values that its curve can have', () => {
  // One point does not fix a line.
  expect(fitTrend([[1, 2]], { type: 'linear' })).toBe(null);
  const points = [
    [1, 2],
    [2, -4],
    [3, 8],
  ] as const;
  // The value -4 has no logarithm, so there is no exponential curve, and three points are too few
  // for a polynomial of order 4.
  expect(fitTrend(points, { type: 'exp' })).toBe(null);
  expect(fitTrend(points, { type: 'poly', order: 4 })).toBe(null);
  // The mean stands at the last point of its period: (2 - 4) / 2 = -1 at x 2, and (-4 + 8) / 2 = 2
  // at x 3. The first point has no full period behind it and gives nothing.
  expect(movingAverage(points, 2)).toEqual([
    [2, -1],
    [3, 2],
  ]);
});

test('other data leave the looks of a chart as the file has them, gridlines apart', () => {
  const val = '<c:val><c:numLit><c:ptCount val="1"/><c:pt idx="0"><c:v>1</c:v></c:pt></c:numLit></c:val>';
  const looks = [
    '<c:view3D><c:rotX val="15"/></c:view3D>',
    '<c:bar3DChart><c:barDir val="col"/><c:grouping val="clustered"/>',
    '<c:trendline><c:trendlineType val="linear"/></c:trendline>',
    '<c:gapDepth val="70"/><c:shape val="cone"/><c:axId val="71"/><c:axId val="72"/></c:bar3DChart>',
    '<c:catAx><c:axId val="71"/><c:axPos val="b"/><c:lblOffset val="50"/></c:catAx>',
    '<c:valAx><c:axId val="72"/><c:axPos val="l"/>',
    '<c:minorTickMark val="in"/></c:valAx>',
    '<c:dTable><c:showKeys val="1"/></c:dTable>',
  ];
  const [view = '', bars = '', trend = '', more = '', names = '', values = '', ticks = '', table = ''] = looks;
  // The gridlines stand between two of the looks, so that taking them out must leave what comes
  // before and after them untouched.
  const text =
    `<c:chartSpace xmlns:c="${KNOWN_NS.c}" xmlns:a="${NS.a}"><c:chart>${view}<c:plotArea>${bars}<c:ser><c:idx val="0"/>${trend}${val}</c:ser>` +
    `${more}${names}${values}<c:majorGridlines/>${ticks}${table}</c:plotArea></c:chart></c:chartSpace>`;
  // The text is read twice because `before` has to stay as the file had it while `chart` is
  // changed; one shared record would show the writer no difference.
  const [chart, before] = [readChart(text), readChart(text)];
  if (!chart) throw new Error('The chart was not read');
  Object.assign(chart, { gridY: false, cats: ['1', '2'] });
  chart.series[0]!.vals = [1, 2];
  const written = chartXml(syncV2(chart), { text, before, refs: () => ({}) });
  // Namespace declarations are stripped first, since they may be repeated on elements in the
  // written text and would break a plain comparison.
  for (const look of looks) expect(written.replaceAll(/ xmlns:\w+="[^"]*"/g, '')).toContain(look);
  expect(readChart(written)).toMatchObject({ gridY: false, series: [{ vals: [1, 2] }] });
});

test('a legend that leaves out a series, and minor gridlines, stay so in a file', () => {
  const chart = ofKind('col');
  const kept = { legend: 'l' as const, unlisted: [1], ax: { ...chart.ax, v: { minorGrid: {}, minor: 0.5 } } };
  // Without a text or an earlier record the chart is written from nothing, so what is read again
  // can come from the record alone.
  const text = chartXml({ ...chart, ...kept }, { text: null, before: null, refs: () => ({}) });
  expect(readChart(text)).toMatchObject(kept);
});

// Values close together, such as 1000 and 1010, do not pull the axis down to zero, while a single
// 5 does start there. A logarithm base barely above 1 and a negative step give the same marks as
// no setting. For 1.7e308 the marks end at 1.5e308, as the next one, 2e308, is beyond the largest
// double.
test.each([
  { values: [0, 12, 30], ticks: [0, 10, 20, 30, 40] },
  { values: [-6, 28], ticks: [-10, 0, 10, 20, 30] },
  { values: [1000, 1010], ticks: [995, 1000, 1005, 1010, 1015] },
  { values: [5], ticks: [0, 2, 4, 6] },
  { values: [], ticks: [0, 0.5, 1, 1.5] },
  { values: [3, 900], axis: { log: 10 }, ticks: [1, 10, 100, 1000] },
  { values: [5], axis: { log: 1.0000001 }, ticks: [0, 2, 4, 6] },
  { values: [5], axis: { major: -1 }, ticks: [0, 2, 4, 6] },
  { values: [], axis: { min: 1e17, max: 1e17 }, ticks: [] },
  { values: [1.7e308], ticks: [0, 5e307, 1e308, 1.5e308] },
])('an axis for $values has round marks', ({ values, axis = {}, ticks }) => {
  expect(scaleFor(values, axis, 5).ticks).toEqual(ticks);
});

test('the largest numbers find their place on an axis, and minor gridlines between its marks', () => {
  const scale = scaleFor([1.7e308], {}, 5);
  expect(scale.at(1.7e308)).toBeCloseTo(0.95);
  // A step of 5e307 is cut into five, and 5e307 itself is missing because a major mark stands
  // there.
  expect(minorTicks(scale, {}).slice(0, 5)).toEqual([1e307, 2e307, 3e307, 4e307, 6e307]);
});

// Without a minor step, the major step of 10 is cut into fifths of 2. On a logarithmic axis of
// base 4 the minor marks are multiples of the mark below: 2 and 3 after 1, then 8 and 12 after 4.
test.each([
  { axis: {}, marks: [2, 4, 6, 8, 12, 14, 16, 18] },
  { axis: { minor: 5 }, marks: [5, 15] },
  { axis: { log: 4 }, marks: [2, 3, 8, 12] },
])('minor gridlines of $axis lie between the marks', ({ axis, marks }) => {
  expect(minorTicks(scaleFor([0, 16], { max: 20, major: 10, ...axis }, 5), axis).slice(0, marks.length)).toEqual(marks);
});

test('a chart whose file claims more points than any has is left out', async () => {
  const pkg = await open(
    readFileSync(
      await drawnDeck([{ kind: 'chart', id: '9', name: '', x: 0, y: 0, w: 9, h: 9, part: '', chart: sample() }]),
    ),
  );
  const part = pkg.names.find((name) => name.includes('charts/')) ?? '';
  // The sample has four categories, so its lists claim four points; `replace` changes the first
  // such claim in the text and leaves the rest.
  const text = (pkg.text(part) ?? '').replace('<c:ptCount val="4"/>', '<c:ptCount val="4000000000"/>');
  // The copy is a new object, and `chartIn` remembers charts by package object, so nothing read
  // earlier can answer here.
  expect(chartIn({ ...pkg, text: () => text, rels: () => [] } as unknown as typeof pkg, part)).toBe(null);
});
