import { readdirSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { patchSkillFrontmatter } from '../../src/features/app-package/app-files.ts';
import type { OpxManifest } from '../../src/features/app-package/opx.ts';
import { sha256Hex } from '../../src/platform/foundation/digest.ts';
import { writeZip } from '../../src/platform/foundation/zip/write-zip.ts';

export type Files = Record<string, string | Buffer>;

/** The files of an app that is fit for publishing, with some of its front matter and files changed. */
export function soundApp(name = 'notes', frontmatter: Record<string, string> = {}, files: Files = {}): Files {
  const fields = {
    name,
    type: 'ostrel-app',
    title: `Title of ${name}`,
    'title-en': 'Notes',
    description: 'Keeps notes.',
    icon: '🗒',
    version: '1.0.0',
    category: 'tools',
    changelog: 'First',
  };
  return {
    'SKILL.md': patchSkillFrontmatter('# Notes', { ...fields, ...frontmatter }),
    'app.js': 'export default { mount() {} };\n',
    ...files,
  };
}

/** An opx file of any files at all, whose manifest is truthful unless `claims` says otherwise. */
export function opxOf(id: string, files: Files, claims: Partial<Record<keyof OpxManifest, unknown>> = {}): Buffer {
  const entries = Object.entries(files).map(([path, data]) => ({ path, data }));
  const listed = entries.map(({ path, data }) => ({ path, sha256: sha256Hex(data), size: Buffer.byteLength(data) }));
  const manifest = { format: 'opx1', id, version: '2.0.0', files: listed, ...claims };
  return writeZip([...entries, { path: 'opx.json', data: JSON.stringify(manifest) }]);
}

/** Every file below the folder as text, hidden ones too. */
export function readTree(dir: string): Record<string, string> {
  const files = readdirSync(dir, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  return Object.fromEntries(
    files
      .map(({ parentPath, name }) => join(parentPath, name))
      .map((file) => [relative(dir, file).replaceAll('\\', '/'), readFileSync(file, 'latin1')]),
  );
}
