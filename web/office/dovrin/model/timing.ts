import { descAll, kid } from '../../suite/drawing/read/elements.ts';
import type { DrawingObject } from '../../suite/drawing/model.ts';
import { parse, patch, placed } from '../../suite/package/source-text.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import type { KeptXml } from './deck.ts';

/** Nodes of a timing tree that hold others. They are nothing without them. */
const HOLDERS = new Set(['childTnLst', 'subTnLst', 'cTn', 'par', 'seq', 'excl', 'tnLst', 'bldLst']);

/** What of the tree is there for one target: its step, or the whole sequence that a click on it starts. */
function stepOf(target: XmlElement): XmlElement {
  const isTrigger = (element: XmlElement) => element.localName === 'cond';
  let [step, triggers] = [target, false];
  for (let above = target.parentNode; above && !HOLDERS.has(above.localName); above = above.parentNode) {
    step = above;
    triggers ||= isTrigger(above);
  }
  if (!triggers) return step;
  while (step.parentNode && !['seq', 'par'].includes(step.localName)) step = step.parentNode;
  return step;
}

/** The animations without the steps of objects that are gone; nothing when none are left. */
export function withoutSteps(timing: KeptXml, gone: ReadonlySet<string>): KeptXml | undefined {
  const root = parse(timing.xml);
  const targets = ['spTgt', 'bldP', 'bldDgm', 'bldOleChart', 'bldGraphic', 'subSp']
    .flatMap((name) => descAll(root, name))
    .filter((element) => gone.has(element.getAttribute('spid') ?? ''));
  if (targets.length === 0) return timing;
  const removed = new Set<XmlElement>();
  const isGone = (element: XmlElement) => removed.has(element);
  for (const target of targets) {
    let step = target.localName.startsWith('bld') ? target : stepOf(target);
    removed.add(step);
    for (let above = step.parentNode; above && HOLDERS.has(above.localName); above = above.parentNode) {
      // A node's own times and conditions stand beside the list of what it plays.
      const plays = kid(above, 'cTn') ?? kid(above, 'childTnLst');
      const isEmpty = plays ? isGone(plays) : above.children.every(isGone);
      if (!isEmpty) break;
      step = above;
      removed.add(step);
    }
  }
  const hasSteps = (kid(root, 'tnLst')?.children ?? []).some((element) => !isGone(element));
  if (!hasSteps) return undefined;
  const outermost = [...removed].filter((element) => {
    for (let above = element.parentNode; above; above = above.parentNode) if (removed.has(above)) return false;
    return true;
  });
  const edits = outermost.map((element) => ({ ...placed(element), value: '' }));
  return { xml: patch(placed(root).text, edits) };
}

export function* idsIn(objects: readonly DrawingObject[]): Generator<string> {
  for (const object of objects) {
    yield object.id;
    if (object.kind === 'group') yield* idsIn(object.items);
  }
}
