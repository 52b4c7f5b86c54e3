import { existsSync, globSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import manifest from '../../package.json' with { type: 'json' };
import { asRecord, asText, type JsonObject } from '../../src/common/json.ts';
import { ROOT } from './tree.ts';

/** What goes into the product, and the build steps that copy libraries into it. */
const PAGE_SOURCES = ['{web,apps}/**/*.{ts,vue,css}', 'scripts/build/{libs,office}.ts'];
const SOURCES = ['src/**/*.{ts,css}', ...PAGE_SOURCES];
/** Drawings from these are kept in our own sources, so no import tells of them. */
const ARTWORK = ['lucide-static', 'simple-icons', '@lobehub/icons-static-svg'];

/** Data of others that our scripts have turned into tables of our own. */
const DATA: readonly Library[] = [
  {
    title: 'presetShapeDefinitions.xml, the preset shapes of ECMA-376, from Apache POI',
    licence: 'Apache-2.0',
    homepage: 'https://poi.apache.org/',
    text: '',
  },
  {
    title: 'SCOWL, the word lists of the spell checker',
    licence: 'SCOWL',
    homepage: 'http://wordlist.aspell.net/',
    text: readFileSync(join(ROOT, 'web/office/suite/assets/common/dict/COPYRIGHT'), 'utf8').trim(),
  },
];

const LICENCE_FILE = /^(?:licen[cs]e|copying|notice)(?:[.-].*)?$/i;

interface Library {
  title: string;
  licence: string;
  homepage: string;
  /** Its licence and notice files; empty when it ships none. */
  text: string;
}

/** Writes THIRD-PARTY-NOTICES.md: each library that ships with the program, and whatever that depends on. */
export function buildNotices(): void {
  writeFileSync(join(ROOT, 'THIRD-PARTY-NOTICES.md'), noticesText());
}

export function noticesText(): string {
  return render([...librariesOf(shippedPackages()), ...DATA]);
}

export interface Component {
  name: string;
  version: string;
  licence: string;
  /** Its home page; empty when it names none. */
  url: string;
}

/** What the pages use directly, without what that depends on. */
export function pageComponents(): Component[] {
  return bundledPackages(PAGE_SOURCES).flatMap((name) => {
    const dir = installedAt(name, ROOT);
    if (!dir) return [];
    const { version, license, homepage, repository } = asRecord(
      JSON.parse(readFileSync(join(dir, 'package.json'), 'utf8')),
    );
    const source = asText(asRecord(repository).url) || asText(repository);
    const url =
      asText(homepage) || source.replace(/^(?:git\+|git:\/\/)|\.git$/g, '').replace(/^(?=github)/, 'https://');
    return [{ name, version: asText(version), licence: asText(license), url }];
  });
}

function shippedPackages(): string[] {
  return [...Object.keys(manifest.dependencies), ...bundledPackages(SOURCES)];
}

/** Most libraries are bundled, and so stand among the development dependencies beside the tools, which don't ship. */
function bundledPackages(sources: readonly string[]): string[] {
  const code = globSync(sources, { cwd: ROOT, exclude: ['**/*.test.ts', '**/*.d.ts'] })
    .map((file) => readFileSync(join(ROOT, file), 'utf8'))
    .join('\n');
  const imported = code.matchAll(/(?:(?<!import type [^;]{0,400})from |import\(|import |@import )'([^'.][^']*)'/g);
  const copied = code.matchAll(/: '(?:node_modules\/)?([^'/]+\/[^']+)'/g);
  const named = new Set([...imported, ...copied].map(([, path = '']) => /^(?:@[^/]+\/)?[^/]+/.exec(path)?.[0]));
  const bundled = Object.keys(manifest.devDependencies).filter(
    (name) => named.has(name) && !/^(?:vite$|rolldown$|@vitejs\/)/.test(name),
  );
  return [...new Set([...bundled, ...ARTWORK])];
}

function librariesOf(names: string[]): Library[] {
  const found = new Map<string, Library>();
  function visit(name: string, from: string): void {
    const dir = installedAt(name, from);
    if (!dir || name.startsWith('@types/')) return;
    const fields = asRecord(JSON.parse(readFileSync(join(dir, 'package.json'), 'utf8')));
    const title = `${asText(fields.name)} ${asText(fields.version)}`;
    if (found.has(title)) return;
    found.set(title, { title, ...describe(dir, fields) });
    for (const dependency of Object.keys({
      ...asRecord(fields.dependencies),
      ...asRecord(fields.optionalDependencies),
    }))
      visit(dependency, dir);
  }
  for (const name of names) visit(name, ROOT);
  return [...found.values()].sort((a, b) => a.title.localeCompare(b.title, 'en'));
}

function installedAt(name: string, from: string): string | undefined {
  const dir = join(from, 'node_modules', name);
  if (existsSync(join(dir, 'package.json'))) return dir;
  return from === ROOT ? undefined : installedAt(name, dirname(from));
}

function describe(dir: string, { license, homepage }: JsonObject): Omit<Library, 'title'> {
  const text = readdirSync(dir, { withFileTypes: true })
    .filter((entry) => entry.isFile() && LICENCE_FILE.test(entry.name))
    .map(({ name }) => readFileSync(join(dir, name), 'utf8').replaceAll('\r\n', '\n').trim())
    .join('\n\n');
  return { licence: asText(license) || asText(asRecord(license).type), homepage: asText(homepage), text };
}

/** Libraries with the same text share one copy of it. */
function render(libraries: Library[]): string {
  const line = ({ title, licence, homepage }: Library) =>
    `- ${[`**${title}**`, licence, homepage].filter(Boolean).join(' · ')}`;
  const sections = [...Map.groupBy(libraries, ({ text }) => text)].map(([text, group]) => {
    const terms = text
      ? `\`\`\`\`text\n${text}\n\`\`\`\``
      : 'These ship no licence file; the licence named beside each applies.';
    return `${group.map(line).join('\n')}\n\n${terms}`;
  });
  const opening = `# Third-party notices\n\nVovazoRE is made with the ${libraries.length} open-source packages below. Each stays under its own licence, which follows its name.`;
  return `${[opening, ...sections].join('\n\n---\n\n')}\n`;
}
