/*
 * Builds the JSON schema of the `skills` tool's arguments and derives the argument type from it,
 * so that schema and type can't drift apart. The schema requires just `action`; what else an
 * action needs is left to the code that runs it. For an edit, `skillEditOf` reduces the three ways
 * of asking to a single `SkillEdit`, or to none when the request is ambiguous.
 */
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import type { ArgsOf } from '../tools/parameters.ts';

export function skillsParameters(t: Translate) {
  // The `as const` here and on the returned object keeps the literal types, such as the names in
  // `enum`, which `SkillsArgs` is derived from.
  const text = { type: 'string' } as const;
  const line = { type: 'integer' } as const;
  return {
    type: 'object',
    properties: {
      action: { type: 'string', enum: ['list', 'read', 'write', 'edit', 'remove'] },
      name: { ...text, description: t('skills.paramName') },
      description: { ...text, description: t('skills.paramDescription') },
      content: { ...text, description: t('skills.paramContent') },
      old_string: { ...text, description: t('skills.paramOldString') },
      new_string: { ...text, description: t('skills.paramNewString') },
      replace_all: { type: 'boolean', description: t('skills.paramReplaceAll') },
      edits: {
        type: 'array',
        description: t('skills.paramEdits'),
        items: {
          type: 'object',
          properties: { old_string: text, new_string: text, replace_all: { type: 'boolean' } },
          required: ['old_string', 'new_string'],
        },
      },
      line_edits: {
        type: 'array',
        description: t('skills.paramLineEdits'),
        items: {
          type: 'object',
          properties: {
            start_line: line,
            end_line: line,
            new_string: text,
            verify_first_line: text,
            verify_last_line: text,
          },
          required: ['start_line', 'end_line'],
        },
      },
    },
    required: ['action'],
  } as const;
}

export type SkillsArgs = ArgsOf<ReturnType<typeof skillsParameters>>;

interface Replacement {
  old_string?: string;
  new_string?: string;
  replace_all?: boolean;
}

export type SkillEdit = Replacement | { edits: Replacement[] } | { line_edits: SkillsArgs['line_edits'] };

/** The one kind of edit that the arguments ask for; undefined when they ask for none or for several. */
export function skillEditOf(args: SkillsArgs): SkillEdit | undefined {
  const single = replacementOf(args);
  const modes: SkillEdit[] = [];
  // Each item also goes through `replacementOf`, so the older names work inside the list too. An
  // empty list does not count as a kind of edit.
  if (args.edits?.length) modes.push({ edits: args.edits.map(replacementOf) });
  if (args.line_edits?.length) modes.push({ line_edits: args.line_edits });
  // An empty or absent `old_string` is no edit, even with a `new_string` beside it. With
  // `old_string` and a filled `edits` both present, `modes` has two entries and the result is
  // undefined.
  if (single.old_string) modes.push(single);
  return modes.length === 1 ? modes[0] : undefined;
}

/** `old_text` and `new_text` are older names. The schema doesn't know them, so nothing has checked their type. */
function replacementOf(args: Replacement & { old_text?: unknown; new_text?: unknown }): Replacement {
  const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);
  return {
    old_string: args.old_string ?? textOf(args.old_text),
    new_string: args.new_string ?? textOf(args.new_text),
    replace_all: args.replace_all,
  };
}
