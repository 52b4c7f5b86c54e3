/*
 * Starts and loads sessions under a temporary data root and reads back what they hold in memory or
 * have written to disk. The path set made first is shared by starting, loading and the final flush
 * of the index.
 */
import { readFileSync } from 'node:fs';
import { parseEntries } from '../../src/agent/sessions/entries.ts';
import { flushSessionIndex } from '../../src/agent/sessions/session-index.ts';
import { Session, type SessionOptions } from '../../src/agent/sessions/session.ts';
import { getPaths } from '../../src/platform/foundation/paths.ts';
import { tempDir } from './home.ts';
import { whenDone } from './lifetime.ts';

/** An empty data root in which to start and load sessions. */
export function sessionBench() {
  // The workspace root is just a string here; no such directory is made.
  const paths = { ...getPaths(tempDir()), workspaceRoot: '/work' };
  // Or the index timer would bring the removed directory back.
  whenDone(() => flushSessionIndex(paths));
  return {
    paths,
    // `options` is spread last, so a test can replace the model or the channel.
    start: (options: SessionOptions = {}) =>
      new Session(paths, null, { model: 'p/m', channel: 'web', ...options }).start(),
    load(id: string): Session {
      const session = Session.load(paths, null, id);
      if (!session) throw new Error(`no session ${id}`);
      return session;
    },
  };
}

/**
 * Reads the file anew on every call, whereas `textsOf` looks at the messages in memory.
 */
export const entriesOf = ({ file }: Session) => parseEntries(readFileSync(file, 'utf8'));
export const textsOf = ({ messages }: Pick<Session, 'messages'>) => messages.map(({ content }) => content);
