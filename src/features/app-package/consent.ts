import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { SKILL_FILE } from '../../agent/skills/loader.ts';
import { asRecord, asText } from '../../common/json.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { readJsonSafe, writeJson } from '../../platform/foundation/json-file.ts';
import type { Paths } from '../../platform/foundation/paths.ts';
import { canonicalizePath } from '../../platform/security/canonical-path.ts';
import { isBundledSkillDir } from './discovery.ts';

/** The sessions whose user let an app run while it is being built. A yes covers it there, whatever it becomes. */
const building = new Map<string, Set<string>>();

/**
 * Which apps the user has let run, as they were then. An app has the rights of the user at whose desktop it runs, and
 * the agent can write one, so it takes a yes each time its files have changed.
 */
export function createAppConsent({ web }: Pick<Paths, 'web'>) {
  const file = join(web, 'app-consent.json');
  const read = () => asRecord(readJsonSafe(file));

  function give(dir: string, { session = '', digests = appDigests(dir) } = {}): void {
    const app = canonicalizePath(dir);
    if (session) building.set(app, (building.get(app) ?? new Set()).add(session));
    writeJson(file, { ...read(), [app]: digests });
  }

  function has(dir: string, part: 'files' | 'manifest', digest: (dir: string) => string): boolean {
    const app = canonicalizePath(dir);
    return isBundledSkillDir(dir) || asText(asRecord(read()[app])[part]) === digest(app);
  }

  return {
    give,

    /** Whether the app may run as it is now. `isOpen` says which of the sessions that are building apps still count. */
    covers(dir: string, isOpen: (session: string) => boolean): boolean {
      if (has(dir, 'files', filesDigest)) return true;
      const covered = building.get(canonicalizePath(dir))?.values().some(isOpen) ?? false;
      if (covered) give(dir);
      return covered;
    },

    /** Whether the user has let it run with the description of itself that it has now. */
    coversManifest: (dir: string): boolean => has(dir, 'manifest', manifestDigest),
  };
}

/** What an app is now. A large one takes seconds to read. */
export function appDigests(dir: string): { files: string; manifest: string } {
  return { files: filesDigest(dir), manifest: manifestDigest(dir) };
}

function manifestDigest(dir: string): string {
  return createHash('sha256')
    .update(readFileSync(join(dir, SKILL_FILE)))
    .digest('hex');
}

function filesDigest(dir: string): string {
  const hash = createHash('sha256');
  const files = readdirSync(dir, { recursive: true, encoding: 'utf8' }).filter((path) =>
    probe(join(dir, path))?.isFile(),
  );
  for (const path of files.sort()) {
    const content = readFileSync(join(dir, path));
    hash.update(`${path}\0${content.length}\0`).update(content);
  }
  return hash.digest('hex');
}
