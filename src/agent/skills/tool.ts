/*
 * Implements the `skills` tool as a table of five actions behind one handler. Reading actions work
 * on the known skills from any directory, while changing actions find their target under
 * `paths.skills` and pass it through `writable` before they touch the disk. An action throws a
 * `Refusal` when it can't do what was asked; the handler turns that into a failed result with the
 * same words, and wraps other errors in the action's own failure message. After a successful
 * change, `changed` has the host reload its skills and logs the save.
 */
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { errorMessage } from '../../common/errors.ts';
import { parseFrontmatter } from '../../common/frontmatter.ts';
import { asText, type JsonObject } from '../../common/json.ts';
import type { SkillRecord } from '../../common/skill.ts';
import { writeFileAtomic } from '../../platform/foundation/atomic-file.ts';
import { type I18n, tEnglish, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { EVENTS } from '../../platform/foundation/log/events.ts';
import type { Logger } from '../../platform/foundation/log/logger.ts';
import { ensureDir, type Paths } from '../../platform/foundation/paths.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { canonicalizePath, isInside } from '../../platform/security/canonical-path.ts';
import type { SecurityPolicy } from '../../platform/security/security-policy.ts';
import { fail, type ToolResult } from '../tools/result.ts';
import { defineTool, type Tool } from '../tools/tool.ts';
import { resolveSkillDirs } from './dirs.ts';
import { summarizeSkills } from './listing.ts';
import { isSkillEnabled, loadSkills, readSkill, SKILL_FILE } from './loader.ts';
import { findLocalSkillFolder, isSameName, safeDirName, skillDocument } from './local-skills.ts';
import { type SkillEdit, skillEditOf, type SkillsArgs, skillsParameters } from './parameters.ts';

const LISTING_MAX = 40;

function title({ action, name }: JsonObject, t: Translate): string {
  return t('tools.describeSkills', { action: asText(action), name: name ? ` ${asText(name)}` : '' });
}

defineTraits('skills', { title, describe: title });

/** What the tool's owner lends it. The getters are read at every call, so a reload takes effect at once. */
export interface SkillsToolHost {
  /** The engine of `edit_file`, which lives with the workspace tools. */
  runEditFile(abs: string, edit: SkillEdit, ctx: { t: Translate }, options: { pathLabel: string }): Promise<ToolResult>;
  getSkills?(): readonly SkillRecord[];
  reloadSkills?(): unknown;
  getI18n?(): I18n;
  getDisabled?(): readonly string[];
  getEnabled?(): readonly string[];
  getSecurity?(): Pick<SecurityPolicy, 'isReadDenied' | 'checkPath'>;
}

/** A request that cannot be met, worded for the model. */
class Refusal extends Error {}

/** The `skills` tool: lists and reads every skill, and writes, edits and removes the user's own. */
export function createSkillsTool(
  paths: Pick<Paths, 'skills'>,
  logger: Pick<Logger, 'info'> | null | undefined,
  host: SkillsToolHost,
): Tool {
  // The translator is looked up at each call, so texts made during a call follow the host's
  // current language; English serves a host without one.
  const t: Translate = (key, ...vars) => (host.getI18n?.().t ?? tEnglish)(key, ...vars);
  // A host that keeps its own list is asked first; otherwise the skills are loaded from the
  // resolved directories.
  const knownSkills = () => host.getSkills?.() ?? loadSkills(resolveSkillDirs(paths), logger);

  function changed(detail: Record<string, string>): void {
    host.reloadSkills?.();
    logger?.info(EVENTS.skill.save, detail);
  }

  /** The canonical path of a file that may be written. */
  function writable(file: string): string {
    const security = host.getSecurity?.();
    // A file that may not be read may not be written either, and this is tested before the write
    // check.
    if (security?.isReadDenied(file)) throw new Refusal(t('security.readDenied', { path: file }));
    const check = security?.checkPath(file, { write: true });
    // Without a policy there is no `check`, and the file must then lie inside the skills folder
    // once links are resolved.
    const real = check?.real ?? canonicalizePath(file);
    // Whoever approved this call has approved the change to the skill.
    if (check ? check.ok || check.rule === 'instructions' : isInside(real, canonicalizePath(paths.skills))) return real;
    throw new Refusal(check?.reason || t('security.invalidPath'));
  }

  // Finds the user's own skill or refuses. The path returned is not canonical and not yet checked,
  // so callers pass it to `writable` before they change anything.
  function localFile(name: string): string {
    const folder = findLocalSkillFolder(paths.skills, name);
    if (!folder) throw new Refusal(t('skills.localNotFound', { name }));
    return join(paths.skills, folder, SKILL_FILE);
  }

  function list(): ToolResult {
    const skills = knownSkills();
    if (skills.length === 0) return { content: t('skills.none') };
    // A getter that the host lacks gives undefined here, which `isSkillEnabled` treats as an empty
    // list.
    const lists = { disabled: host.getDisabled?.(), enabled: host.getEnabled?.() };
    const rows = skills.map((skill) => {
      const { name, description, path, sourceDir } = skill;
      const place = t(resolve(sourceDir) === resolve(paths.skills) ? 'skills.local' : 'skills.shared');
      const scope = isSkillEnabled(skill, lists) ? place : place + t('skills.disabledMark');
      return t('skills.listItem', { name, scope, description, path });
    });
    const { total, byDir } = summarizeSkills(skills);
    const counts = byDir.map(({ dir, count }) => t('skills.dirCount', { dir, count }));
    return { content: [...rows, '', t('skills.total', { count: total }), ...counts].join('\n') };
  }

  function read({ name }: SkillsArgs): ToolResult {
    if (!name) throw new Refusal(t('skills.readNeedsName'));
    const skills = knownSkills();
    // Either the exact name or the folder that the name maps to will do: `MY  SKILL` finds a skill
    // in `my-skill`. The first match in list order wins.
    const skill = skills.find((known) => known.name === name || basename(known.dir) === safeDirName(name));
    if (!skill) throw new Refusal(t('skills.notFound', { name }));
    const { dir, path } = skill;
    // The record may be older than what is on disk, so the path is resolved again: a `SKILL.md`
    // that has become a link out of its folder is refused.
    if (host.getSecurity?.().isReadDenied(path) || !isInside(canonicalizePath(path), canonicalizePath(dir))) {
      throw new Refusal(t('security.readDenied', { path }));
    }
    const document = readFileSync(path, 'utf8');
    return { content: [t('skills.readHeader', { dir, path }), folderListing(dir, t), '', '---', document].join('\n') };
  }

  // Creates a skill or replaces the document of one with the same name. The refusals come before
  // `ensureDir`, so a refused write leaves no folder behind.
  function write({ name = '', description = '', content = '' }: SkillsArgs): ToolResult {
    const folder = safeDirName(name);
    if (!folder) throw new Refusal(t('skills.invalidName'));
    const file = join(paths.skills, folder, SKILL_FILE);
    const real = writable(file);
    if (!content.trim()) throw new Refusal(t('skills.writeNeedsContent'));

    // Trimming also lets `skillDocument` recognize front matter that follows blank lines, since it
    // looks for `---` at the very start.
    const document = skillDocument(name, description, content.trim());
    const occupant = readSkill(paths.skills, folder)?.name;
    // Different names can share a folder, as `C#` and `C++` share `c`. The comparison uses the
    // name the new document will carry, which its own front matter may set; without one the skill
    // goes by its folder.
    if (occupant && !isSameName(occupant, parseFrontmatter(document).meta.name || folder)) {
      throw new Refusal(t('skills.folderTaken', { folder, name: occupant }));
    }
    // The directory and the file are made at the canonical path that `writable` returned, not at
    // the path as first joined.
    ensureDir(dirname(real));
    writeFileAtomic(real, document);
    changed({ name, path: file });
    return { content: t('skills.saved', { name, file }) };
  }

  async function edit(args: SkillsArgs): Promise<ToolResult> {
    const { name } = args;
    if (!name) throw new Refusal(t('skills.editNeedsName'));
    // Settled before the lookup, so an ambiguous request is refused without touching a file.
    const change = skillEditOf(args);
    if (!change) throw new Refusal(t('skills.editUsage'));
    const file = localFile(name);
    const { content, isError } = await host.runEditFile(writable(file), change, { t }, { pathLabel: file });
    // The engine reports failure as a result. Throwing its text keeps the wording for the model
    // and skips `changed`.
    if (isError) throw new Refusal(content);
    changed({ name, path: file, action: 'edit' });
    return { content };
  }

  function remove({ name }: SkillsArgs): ToolResult {
    if (!name) throw new Refusal(t('skills.removeNeedsName'));
    const file = localFile(name);
    // Called for its refusal alone; the path it returns isn't needed.
    writable(file);
    // Takes the whole folder, including other files beside `SKILL.md`. Without `force`, a folder
    // that has vanished meanwhile throws and is reported as a failed deletion.
    rmSync(dirname(file), { recursive: true });
    changed({ name, action: 'remove' });
    return { content: t('skills.deleted', { name }) };
  }

  // `failed` is the message key for errors other than a `Refusal`.
  const actions = {
    list: { run: list, failed: 'skills.readFailed' },
    read: { run: read, failed: 'skills.readFailed' },
    write: { run: write, failed: 'skills.saveFailed' },
    edit: { run: edit, failed: 'skills.saveFailed' },
    remove: { run: remove, failed: 'skills.deleteFailed' },
  } as const;

  return defineTool({
    name: 'skills',
    description: t('skills.toolDescription'),
    // An action outside the table also counts as `confirm`; the handler rejects it later.
    danger: ({ action }) => (action === 'list' || action === 'read' ? 'safe' : 'confirm'),
    parameters: skillsParameters(t),
    async handler(args) {
      const { action } = args;
      // `hasOwn` keeps inherited names such as `toString` from passing as actions.
      if (!Object.hasOwn(actions, action)) return fail(t('skills.unknownAction', { action }));
      const { run, failed } = actions[action];
      try {
        // The `await` matters: without it a rejection from `edit` would bypass this `catch`.
        return await run(args);
      } catch (error) {
        const message = errorMessage(error);
        return fail(error instanceof Refusal ? message : t(failed, { message }));
      }
    },
  });
}

/**
 * Lists one level of the folder, with a slash after directories. With 45 entries, the first 40 in
 * sorted order are named and the other 5 are given as a number.
 */
function folderListing(dir: string, t: Translate): string {
  const names = readdirSync(dir, { withFileTypes: true })
    .map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name))
    .sort((a, b) => a.localeCompare(b));
  const more = names.length > LISTING_MAX ? t('skills.readListingMore', { count: names.length - LISTING_MAX }) : '';
  return t('skills.readListing', { listing: names.slice(0, LISTING_MAX).join(', ') + more });
}
