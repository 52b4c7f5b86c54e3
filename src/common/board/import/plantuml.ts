/*
 * Turns PlantUML text into a canvas by matching single lines, without a real parser. The kind is
 * guessed from the whole text first, because the directives that reveal it are filtered out before
 * drawing. One of three drawing functions then walks the remaining lines and places cards through
 * a shared drawer, which adds the diagram's corner and passes connectors on to the sketch. Lines
 * that no pattern matches are skipped silently.
 */
import { neighbours } from '../geometry/boxes.ts';
import type { Canvas, CanvasNode, Point } from '../model/records.ts';
import { createSketch, DOWNWARD, RIGHTWARD } from '../model/sketch.ts';

/**
 * A card's width of 160 plus a gap of 48.
 */
const COLUMN_STEP = 208;
/**
 * The name runs up to a brace, so "class A {" gives "A " and still has to be trimmed.
 */
const DECLARATION = /^(?:actor|usecase|class|entity|participant)\s+([^{\s][^{]*)/i;
/**
 * Also matches a lone "o" or "|" between spaces, so a match counts as an arrow only if it has a
 * dash or a dot in it.
 */
const ARROW_WORD = /(?<=\s)[-|<>o{}.]+(?=\s)/g;

export type PlantKind = 'mind' | 'er' | 'class' | 'usecase' | 'activity' | 'sequence' | 'flow';

interface Drawer {
  /** At an offset from the diagram's corner. */
  card(label: string, offset: Point): CanvasNode;
  link: ReturnType<typeof createSketch>['link'];
}

/** A PlantUML text as cards and connectors; `kind` is empty when it gives none. Branches and styles are not kept. */
export function plantToCanvas(
  text: string,
  { x = 0, y = 0, start = '开始', stop = '结束' } = {},
): Canvas & { kind: PlantKind | '' } {
  const lines = text.split('\n').map((line) => line.trim());
  const kind = plantKind(text, lines);
  const sketch = createSketch({ width: 160, height: 64 });
  const drawer: Drawer = {
    card: (label, offset) => sketch.card({ text: label.trim() || ' ', x: x + offset.x, y: y + offset.y }),
    // A link from a card to itself is dropped here, for all kinds of diagram.
    link: (from, to, fields) => from !== to && sketch.link(from, to, fields),
  };

  const body = plantBody(lines);
  if (kind === 'mind') drawMindMap(body, drawer);
  else if (kind === 'flow' || kind === 'activity') drawSteps(body, drawer, { start, stop });
  else if (kind) drawParticipants(body, drawer);
  return { kind: sketch.canvas.nodes.length > 0 ? kind : '', ...sketch.canvas };
}

const isStep = (line: string) => line.startsWith(':') && line.endsWith(';');

/**
 * The order decides where several tests match: a text with both "class" and "entity" is "er". The
 * words count wherever they occur, even inside a label.
 */
function plantKind(text: string, lines: string[]): PlantKind | '' {
  if (/@startmindmap/i.test(text)) return 'mind';
  if (/\bentity\b/i.test(text)) return 'er';
  if (/\bclass\b/i.test(text)) return 'class';
  if (/\b(actor|usecase)\b/i.test(text)) return 'usecase';
  if (lines.some((line) => /^(start|stop)$/i.test(line))) return 'activity';
  if (text.includes('->') && text.includes(':')) return 'sequence';
  return /@startuml/i.test(text) || lines.some(isStep) ? 'flow' : '';
}

/** Without blank lines, markers, comments and directives. */
const plantBody = (lines: string[]) => lines.filter((line) => /^[^@'!]/.test(line));

function drawMindMap(lines: string[], { card, link }: Drawer): void {
  const ancestors: { depth: number; node: CanvasNode }[] = [];
  let row = 0;
  for (const line of lines) {
    // The number of leading stars. It is 0 for a line without stars and -1 for one of stars alone,
    // and both are skipped.
    const depth = line.search(/[^*]/);
    if (depth < 1) continue;
    const node = card(line.slice(depth), { x: (depth - 1) * COLUMN_STEP, y: row++ * 88 });
    // Drops siblings and deeper nodes, so that the nearest shallower node is left as the parent.
    // With depths 1, 3, 2 the third node pops the second and hangs from the first. An empty stack
    // counts as depth 0, which ends the loop.
    while ((ancestors.at(-1)?.depth ?? 0) >= depth) ancestors.pop();
    link(ancestors.at(-1)?.node, node, RIGHTWARD);
    ancestors.push({ depth, node });
  }
}

/** What the first and the last step of a flow are called. */
interface FlowEnds {
  start: string;
  stop: string;
}

function drawSteps(lines: string[], { card, link }: Drawer, ends: FlowEnds): void {
  const steps = lines
    .flatMap((line) => stepLabel(line, ends))
    .map((label, index) => card(label, { x: 0, y: index * 100 }));
  // Steps are chained in the order of the text, so both branches of a condition end up in one
  // column.
  for (const [upper, lower] of neighbours(steps)) link(upper, lower, DOWNWARD);
}

/**
 * An empty list makes the caller's flatMap leave the line out, and no gap remains in the column.
 */
function stepLabel(line: string, { start, stop }: FlowEnds): string[] {
  if (isStep(line)) return [line.slice(1, -1)];
  if (/^start$/i.test(line)) return [start];
  if (/^stop$/i.test(line)) return [stop];
  // The label of the branch, as in "then (yes)", is no part of the condition.
  return (/^if\s*\((.*?)\)\s*then\b/i.exec(line) ?? /^if\s*\((.*)\)/i.exec(line))?.slice(1) ?? [];
}

function drawParticipants(lines: string[], { card, link }: Drawer): void {
  const cards = new Map<string, CanvasNode>();
  // Finds or creates the card of a trimmed name. The column comes from the number of cards so far,
  // so a repeated mention takes up no new one.
  function participant(mention: string): CanvasNode {
    const name = mention.trim();
    const node = cards.get(name) ?? card(name, { x: cards.size * COLUMN_STEP, y: 0 });
    cards.set(name, node);
    return node;
  }

  for (const line of lines) {
    const declared = DECLARATION.exec(line)?.[1];
    const arrow = line.matchAll(ARROW_WORD).find(([word]) => /[-.]/.test(word));
    if (declared) {
      participant(declared);
    } else if (arrow) {
      // Only the first colon ends the name; the others are put back, so "B : hi: there" keeps the
      // label "hi: there".
      const [name = '', ...label] = line.slice(arrow.index + arrow[0].length).split(':');
      link(participant(line.slice(0, arrow.index)), participant(name), { ...RIGHTWARD, label: label.join(':').trim() });
    }
  }
}
