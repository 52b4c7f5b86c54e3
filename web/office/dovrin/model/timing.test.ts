/*
 * Checks `withoutSteps` against small timing trees built as strings. The helpers nest into one
 * another, and each case gives the ids of removed objects with the tree before and after. Results
 * are compared whole, so holders that end up empty must vanish too, and undefined stands for a
 * timing with no steps left.
 */
import { expect, test } from 'vitest';
import { NS } from '../../suite/package/namespaces.ts';
import { withoutSteps } from './timing.ts';

const node = (id: number, content: string) =>
  `<p:par><p:cTn id="${id}"><p:stCondLst><p:cond delay="0"/></p:stCondLst><p:childTnLst>${content}</p:childTnLst></p:cTn></p:par>`;
const target = (id: number) => `<p:tgtEl><p:spTgt spid="${id}"/></p:tgtEl>`;
const appear = (id: number) => `<p:set><p:cBhvr><p:cTn id="9"/>${target(id)}</p:cBhvr></p:set>`;
const sequence = (content: string, start = '') =>
  `<p:seq><p:cTn id="2">${start}<p:childTnLst>${content}</p:childTnLst></p:cTn></p:seq>`;
/**
 * The target stands inside a `cond` here, so its removal takes the whole `seq` that the click
 * starts, even though the effect in it belongs to object 3.
 */
const onClick = (id: number) => `<p:stCondLst><p:cond evt="onClick">${target(id)}</p:cond></p:stCondLst>`;
const timing = (sequences: string, builds = '') => ({
  xml: `<p:timing xmlns:p="${NS.p}"><p:tnLst>${node(1, sequences)}</p:tnLst>${builds}</p:timing>`,
});

/**
 * Two effects share the inner node: without 2, nodes 3 and 4 stay for the other; without 2 and 3,
 * node 4 empties and then node 3.
 */
const both = node(3, node(4, appear(2) + appear(3)));
const builds = (...ids: number[]) => `<p:bldLst>${ids.map((id) => `<p:bldP spid="${id}"/>`).join('')}</p:bldLst>`;

test.each([
  ['nothing that is animated', [7], timing(sequence(both)), timing(sequence(both))],
  [
    'one of two that appear together',
    [2],
    timing(sequence(both), builds(2, 3)),
    timing(sequence(node(3, node(4, appear(3)))), builds(3)),
  ],
  ['all that a click shows', [2, 3], timing(sequence(both + node(5, appear(4)))), timing(sequence(node(5, appear(4))))],
  [
    'what starts a sequence of its own',
    [8],
    timing(sequence(both) + sequence(node(6, appear(3)), onClick(8))),
    timing(sequence(both)),
  ],
  ['everything', [2, 3], timing(sequence(both), builds(2)), undefined],
])('the animations of a slide lose the steps of %s', (_, gone, before, after) => {
  expect(withoutSteps(before, new Set(gone.map(String)))).toEqual(after);
});
