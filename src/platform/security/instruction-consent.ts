import { createHash, randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { asRecord, asText, stringsIn } from '../../common/json.ts';
import { probe, textIn } from '../foundation/file-probe.ts';
import { readJsonSafe, writeJson } from '../foundation/json-file.ts';
import { canonicalizePath, isInside } from './canonical-path.ts';
import { findGuarded } from './sandbox/guarded.ts';

/** How long a command that nobody reports on any more counts as running: its program may have crashed. */
const LEASE_MS = 60_000;
/** Far more than one follows. The oldest are forgotten, and asked about again should they come back. */
const MOST_SEEN = 20_000;

/** A command that could write below `root` until then. */
interface Run {
  id: string;
  root: string;
  until: number;
}

/**
 * Which instruction files the agent may follow. Those that the user writes need no word. A command can write some too,
 * and no sandbox closes a path that doesn't exist yet, so what has changed since a command began to run counts only once
 * the user has seen it. All of a project's texts are noted before each command: what it leaves alone stays trusted.
 */
export function createInstructionConsent(dataRoot: string) {
  const file = join(dataRoot, 'instruction-consent.json');

  function read(): { seen: string[]; runs: Run[] } {
    const { seen, runs } = asRecord(readJsonSafe(file));
    const entries = Array.isArray(runs) ? runs.map(asRecord) : [];
    return {
      seen: stringsIn(seen),
      runs: entries.map(({ id, root, until }) => ({ id: asText(id), root: asText(root), until: Number(until) })),
    };
  }

  function reader(): (path: string, digest: string) => boolean {
    const { seen, runs } = read();
    return (path, digest) => {
      const places = runs.length > 0 ? [path, canonicalizePath(path)] : [];
      const near = runs.filter(({ root }) => places.some((place) => isInside(place, root)));
      // Of all the times that a file has, a command can't set this one.
      const changed = near.length > 0 ? (probe(path)?.ctimeMs ?? Infinity) : Infinity;
      return near.every(({ until }) => changed > until) || seen.includes(keyOf(path, digest));
    };
  }

  return {
    /** Changes with every answer that `reader` could give differently for the same files. */
    stamp: () => probe(file)?.ctimeMs,

    /** A test for instruction files by their path and `textDigest`, good for one look at them. */
    reader,

    /** The user has seen the text and wants it followed. */
    give(path: string, text: string): void {
      const { seen, runs } = read();
      writeJson(file, { seen: latest([keyOf(path, textDigest(text)), ...seen]), runs });
    },

    /** To be called before a command starts that may write below `dirs`; the returned function says that it has ended. */
    commandStarts(dirs: readonly string[]): () => void {
      const roots = [...new Set(dirs.flatMap((dir) => [dir, canonicalizePath(dir)]))];
      const id = randomUUID();
      const mayFollow = reader();
      const trusted = findGuarded(roots).instructions.flatMap((path) => {
        const digest = textDigest(textIn(path) ?? '');
        return mayFollow(path, digest) ? [keyOf(path, digest)] : [];
      });
      const note = (until: number) => {
        const { seen, runs } = read();
        const isOver = (run: Run) => run.id === id || (run.until <= Date.now() && roots.includes(run.root));
        const own = roots.map((root) => ({ id, root, until }));
        // Each time anew, as another process may have written between our reading and writing.
        const state = { seen: latest([...trusted, ...seen]), runs: [...runs.filter((run) => !isOver(run)), ...own] };
        writeJson(file, state, { flush: false });
      };
      const renew = () => note(Date.now() + LEASE_MS);
      renew();
      const timer = setInterval(renew, LEASE_MS / 2).unref();
      return () => {
        clearInterval(timer);
        note(Date.now());
      };
    },
  };
}

/** Stands for a text without the space around it. */
export function textDigest(text: string): string {
  return createHash('sha256').update(text.trim()).digest('base64url');
}

const latest = (keys: string[]) => [...new Set(keys)].slice(0, MOST_SEEN);

function keyOf(path: string, digest: string): string {
  return `${digest} ${path}`;
}
