// Builds and keeps the pinyin graphs of the full-text files that were searched last.
import { setImmediate as yieldLoop } from 'node:timers/promises';
import type { IndexFile } from '../files.ts';
import { PinyinGraph } from './pinyin-graph.ts';
import type { FtsRow } from './rows.ts';
import type { TermPair } from './terms.ts';

interface GraphState {
  graph?: PinyinGraph;
  /** The graph under construction, and the end of its build. */
  next?: PinyinGraph;
  building?: Promise<void>;
}

const HAN_FIRST = 0x4e00;
const HAN_LAST = 0x9fa5;
/** First characters read between two yields. */
const PY_SLICE = 256;
const PY_MAX_GRAPHS = 3;

/** The least recently used first. */
const states = new Map<IndexFile, GraphState>();

function trimPyRecent(spared?: IndexFile): void {
  for (const [file, { building }] of states) {
    if (states.size > PY_MAX_GRAPHS && file !== spared && !building) states.delete(file);
  }
}

async function buildPyGraph(file: IndexFile, state: GraphState): Promise<void> {
  const graph = (state.next = new PinyinGraph(file.db.dataVersion()));
  for (let first = HAN_FIRST; first <= HAN_LAST; first += PY_SLICE) {
    if (states.get(file) !== state) return;
    const range = [first, Math.min(first + PY_SLICE, HAN_LAST + 1)].map((code) => String.fromCharCode(code));
    const terms = file.db.tuples<TermPair>('SELECT term, doc FROM fts_vocab WHERE term >= ? AND term < ?', ...range);
    for (const [term, chunks] of terms) graph.addTerm(term, chunks);
    await yieldLoop();
  }
  graph.trim();
  if (states.get(file) === state) state.graph = graph;
}

function startPyBuild(file: IndexFile, state: GraphState): Promise<void> {
  state.building ??= buildPyGraph(file, state)
    // The file was closed meanwhile; the next query builds again.
    .catch(() => {})
    .then(() => {
      state.building = state.next = undefined;
      trimPyRecent(file);
    });
  return state.building;
}

/** Only the first query waits for a build. After another connection's commit the old graph answers until the new is built. */
export async function ensurePyGraph(file: IndexFile): Promise<PinyinGraph | undefined> {
  for (let attempt = 0; attempt < 2 && file.db.isOpen; attempt++) {
    const state = states.get(file) ?? {};
    states.delete(file);
    states.set(file, state);
    trimPyRecent(file);
    if (!state.graph) await startPyBuild(file, state);
    else if (state.graph.version !== file.db.dataVersion()) void startPyBuild(file, state);
    if (state.graph) return state.graph;
  }
  return undefined;
}

/** Keeps the graphs current with this connection's own writes. Nothing is ever taken out of one. */
export function addPyRows(file: IndexFile, rows: FtsRow[]): void {
  const state = states.get(file);
  for (const graph of new Set([state?.graph, state?.next])) {
    if (!graph) continue;
    for (const { tf } of rows) for (const term of tf.keys()) graph.addTerm(term);
    graph.trim();
  }
}

export function dropPyGraph(file: IndexFile): void {
  states.delete(file);
}
