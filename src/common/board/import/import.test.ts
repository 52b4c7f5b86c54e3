/*
 * Checks the importers by the canvases they return, mostly flattened to short strings so that one
 * comparison covers cards, places and connectors. Outlines go out through the exporters and back
 * in, or arrive malformed; draw.io text is read both raw and deflated; PlantUML runs through a
 * table of snippets with the kind expected for each.
 */
import { deflateRawSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { canvasOf, memo } from '../../../../test/support/board.ts';
import { exportFreemind, exportOpml } from '../export/outline.ts';
import type { Canvas } from '../model/records.ts';
import { drawioToCanvas } from './drawio.ts';
import { outlineToCanvas, parseOutlineXml } from './outline.ts';
import { plantToCanvas } from './plantuml.ts';

/**
 * A card reads "text x,y", with the label standing in where there is no text, as for a section. A
 * connector reads "from-label>to", and the ">" turns into "-" when its end has no arrow.
 */
function described({ nodes, edges }: Canvas) {
  const textOf = (id: string) => nodes.find((node) => node.id === id)?.text;
  return [
    ...nodes.map(({ text, label, x, y }) => `${text ?? label} ${x},${y}`),
    ...edges.map(
      ({ fromNode, toNode, label = '', toEnd }) => `${textOf(fromNode)}-${label}${toEnd ? '>' : '-'}${textOf(toNode)}`,
    ),
  ];
}

test.each([
  ['opml', exportOpml],
  ['mm', exportFreemind],
])('a tree survives %s', (kind, write) => {
  // The second line of the root's text and the link from a to itself are there to be dropped on
  // the way.
  const doc = canvasOf([memo('r', 0, 0, { text: '<中 & "文">\nrest' }), memo('a'), memo('b')], ['r>a', 'r>b', 'a>a']);
  const imported = outlineToCanvas(parseOutlineXml(write(doc), kind), { x: 0, y: 0 });
  const root = '<中 & "文">';
  // The section comes first, at 24 - 16 = 8. Children start at 24 + 200 + 64 = 288, and b lies one
  // card and one gap below a, at 24 + 72 + 24 = 120.
  expect(described(imported)).toEqual([
    `${root} 8,8`,
    `${root} 24,24`,
    'a 288,24',
    'b 288,120',
    `${root}--a`,
    `${root}--b`,
  ]);
  // The cards span 464 by 168, and the margin of 16 on every side adds 32 to both.
  expect(imported.nodes[0]).toMatchObject({ id: imported.groupId, width: 496, height: 200 });
});

test('no card is lost from an outline, not even in a ring that no root leads to', () => {
  const doc = canvasOf([memo('r'), memo('a'), memo('b')], ['a>b', 'b>a']);
  expect(exportFreemind(doc)).toBe(
    '<map version="1.0.1"><node TEXT="r"></node><node TEXT="a"><node TEXT="b"></node></node></map>',
  );
});

test('a foreign outline may be sloppy, and as deep as it likes', () => {
  // The stray closing tag has nothing to close, the unknown entity stays as written, and the title
  // stands in for the absent text.
  const xml = `</node><NODE context="no" title='&#20013;&#x6587;&bogus;'/><nodes/><node TEXT="a > b"/>`;
  expect(parseOutlineXml(xml, 'mm').map(({ text }) => text)).toEqual(['中文&bogus;', '']);
  // No tag is closed, so each item nests in the one before it. The extra node is the section.
  expect(outlineToCanvas(parseOutlineXml('<outline>'.repeat(20_000), 'opml')).nodes).toHaveLength(20_001);
});

test('a draw.io diagram reads the same plain and compressed', async () => {
  // The cell "bare" has no geometry, so it gets no card and the connector to it falls away.
  const xml = `<mxGraphModel><root><mxCell id="1"/>
    <mxCell id="box" value="R&amp;amp;D&lt;div&gt;&lt;br&gt;&lt;/div&gt;&lt;div&gt;1 &amp;lt; 2&lt;/div&gt;" vertex="1" parent="1"><mxGeometry x="100" y="50" width="300" height="200"/></mxCell>
    <mxCell id="in" value="&lt;b&gt;一&lt;/b&gt;&lt;BR /&gt;two&amp;nbsp;" vertex="1" parent="box"><mxGeometry x="10" y="20"/></mxCell>
    <mxCell id="bare" vertex="1"/><mxCell edge="1" source="box" target="bare"/>
    <mxCell edge="1" source="box" target="in" value="has"/><mxCell edge="1" source="in" target="box" style="a=1;endArrow=none"/>
  </root></mxGraphModel>`;
  // Percent-encoding, raw deflate and base64 are applied in the reverse of the order in which the
  // importer undoes them.
  const packed = `<mxfile><diagram id="p">${deflateRawSync(encodeURIComponent(xml)).toString('base64')}</diagram></mxfile>`;
  for (const text of [xml, packed]) {
    // "in" lies at 100 + 10, 50 + 20 through its container; moving the corner from 100,50 to 5,5
    // puts it at 15,25.
    expect(described(await drawioToCanvas(text, { x: 5, y: 5 }))).toEqual([
      'R&D\n\n1 < 2 5,5',
      '一\ntwo 15,25',
      'R&D\n\n1 < 2-has>一\ntwo',
      '一\ntwo--R&D\n\n1 < 2',
    ]);
  }
  // The "!" makes the base64 decoding throw, which must end in an empty canvas and not in a
  // rejection.
  expect(await drawioToCanvas('<diagram>AAAA!</diagram>')).toEqual({ nodes: [], edges: [] });
});

// "A->C" yields no card because an arrow needs a space on both sides, and the link from B to
// itself is discarded.
test.each([
  ['@startmindmap\n* a\n*** b\n** c', 'mind', ['a 0,0', 'b 416,88', 'c 208,176', 'a--b', 'a--c']],
  [
    'start\nif (f(x)?) then (yes)\n:go;',
    'activity',
    ['开始 0,0', 'f(x)? 0,100', 'go 0,200', '开始--f(x)?', 'f(x)?--go'],
  ],
  ['if (late) {\n:go;', 'flow', ['late 0,0', 'go 0,100', 'late--go']],
  ["A -> B : hi: there\nA->C\n' x -> y\nB -> B : self", 'sequence', ['A 0,0', 'B 208,0', 'A-hi: there-B']],
  ['class A {\nentity B\nA <|-- B', 'er', ['A 0,0', 'B 208,0', 'A--B']],
  ['just prose', '', []],
])('the PlantUML %j is a diagram of kind "%s"', (text, kind, result) => {
  const imported = plantToCanvas(text);
  expect([imported.kind, described(imported)]).toEqual([kind, result]);
});
