// A persona is a skill that the agent writes from documents. Here are the request for it, what is taken from the answer,
// and the file that the skills loader reads.

import { asTexts } from '../../../src/common/json.ts';

export const SKILL_ROLE_IDS = [
  'advisor',
  'expert',
  'analyst',
  'designer',
  'architect',
  'pm',
  'writer',
  'reviewer',
  'researcher',
] as const;
export const SKILL_PURPOSE_IDS = ['qa', 'write', 'summary', 'analyze', 'review', 'explain'] as const;
export type SkillRole = (typeof SKILL_ROLE_IDS)[number] | 'custom';
export type SkillPurpose = (typeof SKILL_PURPOSE_IDS)[number] | 'custom';

/** How many requests the persona suggests. */
export const PERSONA_HELP_LIMIT = 3;

// The headings and marks are part of the skill, whatever the language of the app.
const VOICE = '角色与口吻';
const JUDGEMENT = '判断原则';
const TERMS = '术语';
const RESULT = '结果形态';
const PURPOSE_HEADINGS: Readonly<Record<string, string>> = {
  qa: '回答方式',
  write: '成稿',
  summary: '摘要',
  analyze: '分析',
  review: '审阅',
  explain: '回答方式',
};
const HELP_MARK = /^帮你做[:：]$/;
const TRIGGER_LINE = /^触发[:：]/;

/** What the user has chosen, as texts in their language beside the ids. */
export interface PersonaWish {
  name: string;
  role: string;
  purpose: string;
  /** The document that it is made of, with all below it; empty for the whole base. */
  under?: string;
  docTitle: string;
  purposeIds: readonly string[];
  customPurpose?: string;
}

export function personaSkillHeadings(purposeIds: readonly string[], customPurpose = ''): string[] {
  const fixed = [VOICE, JUDGEMENT, TERMS, RESULT];
  const wanted = purposeIds.map((id) => (id === 'custom' ? customPurpose.trim() : (PURPOSE_HEADINGS[id] ?? '')));
  const added = new Set(wanted.filter((heading) => heading && !fixed.includes(heading)));
  return [VOICE, JUDGEMENT, TERMS, ...added, RESULT];
}

export function buildPersonaSkillPrompt(wish: Partial<PersonaWish> = {}): string {
  const { name = '', docTitle = '', role = '', purpose = '', under = '', purposeIds = [], customPurpose } = wish;
  return [
    'Create a reusable Ostrel skill from the bound knowledge document and its sub-documents.',
    'Search these documents with the knowledge tool before writing. Do not answer from memory.',
    under
      ? `Use only document id=${under} and its sub-documents. Prefer the knowledge tool search with under=${under}.`
      : 'Use the whole knowledge base.',
    'The skill name is the identity the user confirmed. The document title is the subject of the materials. The role is the job this identity performs.',
    'Write the voice and the judgment from how that subject speaks and decides in the retrieved materials.',
    'Do not call the skills tool and do not write files.',
    'Output only the Markdown skill body, without frontmatter or code fences.',
    `First write exactly ${PERSONA_HELP_LIMIT} requests a user would send to start a chat with this skill. No more than ${PERSONA_HELP_LIMIT}.`,
    'Use this shape, one sentence per line, same language as the skill name, no numbering and no quotes:',
    '帮你做：',
    ...Array.from({ length: PERSONA_HELP_LIMIT }, () => '<one sentence>'),
    `Then use these sections, in order, as level-2 headings: ${personaSkillHeadings(purposeIds, customPurpose).join('、')}.`,
    '',
    `Skill request: ${JSON.stringify({ name, docTitle, role, purpose })}`,
  ].join('\n');
}

/** The answer without the wrappings that models like to add. */
export function stripPersonaSkillDraft(text: string): string {
  const trimmed = text.trim();
  const fenced = /^```(?:(?:markdown|md)\s+)?([^]*)```$/i.exec(trimmed)?.[1]?.trim() ?? trimmed;
  if (!fenced.startsWith('---')) return fenced;
  const end = fenced.indexOf('\n---', 3);
  return end < 0 ? fenced : fenced.slice(end + '\n---'.length).trim();
}

const isHeading = (line: string) => /^#{1,6}\s/.test(line);

const cleanRequest = (line: string) =>
  line
    .trim()
    .replace(/^[-*•]\s+/, '')
    .replace(/^\d+(?:[.)]\s+|、\s*)/, '')
    .replace(/^[「"“]/, '')
    .replace(/[」"”]$/, '')
    .trim();

/** The requests that a user may begin with, as the answer suggests them. */
export function personaHelpPrompts(draft: string): string[] {
  const lines = stripPersonaSkillDraft(draft).split('\n');
  const mark = lines.findIndex((line) => HELP_MARK.test(line.trim()));
  const found: string[] = [];
  if (mark < 0) return found;
  for (const line of lines.slice(mark + 1)) {
    const request = cleanRequest(line);
    const isOver = isHeading(line.trim()) || (request === '' && found.length > 0);
    if (isOver || found.length === PERSONA_HELP_LIMIT) break;
    if (request) found.push(request);
  }
  return found;
}

/** The suggested requests are the app's, and no part of the skill. */
function withoutHelpBlock(draft: string): string {
  const lines = stripPersonaSkillDraft(draft).split('\n');
  const mark = lines.findIndex((line) => HELP_MARK.test(line.trim()));
  if (mark < 0)
    return lines
      .filter((line) => !TRIGGER_LINE.test(line.trim()))
      .join('\n')
      .trim();
  let end = mark + 1;
  for (let hasText = false; end < lines.length; end++) {
    const line = lines[end]?.trim() ?? '';
    if (isHeading(line) || (line === '' && hasText)) break;
    hasText ||= line !== '';
  }
  return lines
    .toSpliced(mark, end - mark)
    .join('\n')
    .replaceAll(/\n{3,}/g, '\n\n')
    .trim();
}

/** The skill as it was written, or one made of the form when nothing was. */
export function buildPersonaSkillContent({
  draft = '',
  name,
  role = '',
  purpose = '',
  docTitle = '',
  purposeIds = [],
  customPurpose,
}: Partial<PersonaWish> & { name: string; draft?: string }): string {
  const written = withoutHelpBlock(draft);
  if (written) return written;
  const title = name.trim();
  const use = purpose.trim();
  const texts: Readonly<Record<string, string>> = {
    [VOICE]: `以「${title}」的身份工作，作用是${role.trim()}。材料主体是「${docTitle.trim() || title}」。`,
    [JUDGEMENT]: '按资料里反复出现的判断来说。',
    [TERMS]: '沿用资料中的说法。',
    [RESULT]: use || '直接给出可用结果。',
  };
  const sections = personaSkillHeadings(purposeIds, customPurpose).flatMap((heading) => [
    `## ${heading}`,
    texts[heading] ?? use,
    '',
  ]);
  return [`# ${title}`, '', ...sections].join('\n').trim();
}

const oneLine = (text: string) => text.replaceAll(/\s+/g, ' ').trim();

export function personaSkillDescription({
  role = '',
  purpose = '',
  prompts,
}: {
  role?: string;
  purpose?: string;
  prompts?: unknown;
}): string {
  const base = oneLine(`技能：${role.trim()}，${purpose.trim()}`);
  const requests = asTexts(prompts)
    .map((prompt) => prompt.trim())
    .filter(Boolean)
    .slice(0, PERSONA_HELP_LIMIT);
  return (requests.length > 0 ? `${base}。${requests.join('、')}` : base).slice(0, 240);
}

/** What YAML would not read as this very text is written as JSON. */
function yamlText(value: string): string {
  const text = oneLine(value);
  const isPlain = text !== '' && !/[:#[\]{}",']|^[-?&*!|>%@`]|^(?:true|false|null|~|-?\d+(?:\.\d+)?)$/i.test(text);
  return isPlain ? text : JSON.stringify(text);
}

export const buildPersonaSkillFile = ({
  name,
  description,
  content,
}: {
  name: string;
  description: string;
  content: string;
}): string =>
  ['---', `name: ${yamlText(name)}`, `description: ${yamlText(description)}`, '---', '', content.trim(), ''].join('\n');

/** Letters that may stand in a folder's name stay, and the others become their numbers. */
function personaSkillSlug(name: string): string {
  const pieces = Array.from(name.trim().toLowerCase(), (letter) =>
    /[a-z0-9._-]/.test(letter) ? letter : (letter.codePointAt(0) ?? 0).toString(16),
  );
  return pieces
    .join('-')
    .replaceAll(/-+/g, '-')
    .replaceAll(/^[-.]+|[-.]+$/g, '');
}

/** Two bases may each have a persona of one name. FNV-1a, over code points. */
function personaSkillHash(name: string, kb: string): string {
  let hash = 2_166_136_261;
  for (const letter of `${kb}\0${name}`) hash = Math.imul(hash ^ (letter.codePointAt(0) ?? 0), 16_777_619);
  return (hash >>> 0).toString(36);
}

/** The name of the skill; empty when nothing in the persona's name can be part of it. */
export function personaSkillId(name: string, kb = ''): string {
  if (!kb) return name.trim();
  const slug = personaSkillSlug(name);
  return slug && `persona-${slug.slice(0, 56)}-${personaSkillHash(name, kb)}`;
}

/** Without a base it is where older personas lie. */
export function personaSkillPath(name: string, kb = ''): string {
  const slug = personaSkillSlug(name);
  const directory = kb ? personaSkillId(name, kb) : `persona-${slug.slice(0, 80)}`;
  return slug && `~/.ostrel/skills/${directory}/SKILL.md`;
}
