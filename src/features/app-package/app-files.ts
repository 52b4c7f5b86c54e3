import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { tolerating } from '../../common/errors.ts';
import { parseFrontmatter } from '../../common/frontmatter.ts';

export type AppFrontmatter = Readonly<Record<string, string | undefined>>;

/** The core files of an app as texts. One that is missing is empty. */
export interface AppFiles {
  dir: string;
  dirName: string;
  skill: string;
  frontmatter: AppFrontmatter;
  appJs: string;
  logo: string;
  serviceJs: string;
  hasLogo: boolean;
  hasService: boolean;
}

export function readAppFiles(dir: string): AppFiles {
  const read = (name: string) => tolerating(['ENOENT', 'ENOTDIR'], () => readFileSync(join(dir, name), 'utf8')) ?? '';
  const [skill, appJs, logo, serviceJs] = [read('SKILL.md'), read('app.js'), read('logo.svg'), read('service.js')];
  return {
    dir,
    dirName: basename(dir),
    skill,
    frontmatter: parseFrontmatter(skill).meta,
    appJs,
    logo,
    serviceJs,
    hasLogo: logo !== '',
    hasService: serviceJs !== '',
  };
}

/** For listings and comparisons, to which a manifest that cannot be read says nothing. */
export function readAppFrontmatter(dir: string): AppFrontmatter {
  try {
    return parseFrontmatter(readFileSync(join(dir, 'SKILL.md'), 'utf8')).meta;
  } catch {
    return {};
  }
}

/** The manifest with changed front matter. Keys keep their order, and one without a value is left out. */
export function patchSkillFrontmatter(
  skillMd: string,
  patch: AppFrontmatter,
  { omit = [] }: { omit?: readonly string[] } = {},
): string {
  const { meta, body } = parseFrontmatter(skillMd);
  const lines = Object.entries({ ...meta, ...patch }).flatMap(([key, value]) =>
    value && !omit.includes(key) ? [`${key}: ${writtenValue(value)}`] : [],
  );
  return `${['---', ...lines, '---', '', body].join('\n').trimEnd()}\n`;
}

function writtenValue(value: string): string {
  // The reader takes a quote off either end, and a lone ">" or "|" for the start of a block.
  const text = /^["']|["']$|^\s*[>|][+-]?\s*$/.test(value) ? `"${value}"` : value;
  return /[\r\n]/.test(text) ? ['|', ...text.split(/\r\n|[\r\n]/)].join('\n  ') : text;
}
