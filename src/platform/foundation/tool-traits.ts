import type { ToolCallView } from '../../common/history/rows.ts';
import type { JsonObject } from '../../common/json.ts';
import type { Translate } from './i18n/i18n.ts';

/** Calls are shown and logged before they are validated, so no argument can be trusted to have its declared type. */
export type CallText = (args: JsonObject, t: Translate) => string | undefined;

/**
 * How the log holds an argument: as its size, its beginning (of so many characters, or as many as the log has room
 * for) or not at all; and the entries of a list by their members.
 */
export type LoggedAs = 'size' | 'start' | number | 'nothing' | LoggedArguments;
export interface LoggedArguments {
  readonly [argument: string]: LoggedAs;
}

/** What there is to know of a tool's calls, beside how to run them. */
export interface ToolTraits {
  /** What a call does, in plain language, for whoever follows the conversation. */
  title?: CallText;
  /** The same for approval questions and the log. A record's own `describe` goes first. */
  describe?: CallText;
  /** The arguments of which `describe` says all that may be shown. An approval question adds every other one in full. */
  described?: readonly string[];
  /** What the conversation shows of a call beside its title. */
  view?: (args: JsonObject) => Partial<Pick<ToolCallView, 'preview' | 'prompt' | 'attachments'>>;
  /**
   * How a call that is not safe gets its approval, if not by the approval mode alone: by the rules for commands, by
   * its `path` (which an edit expects to exist), or by a person whatever the mode.
   */
  approval?: 'command' | 'write' | 'edit' | 'person';
  /** Arguments that are too long or too private to be logged as they are. */
  logged?: LoggedArguments;
}

const known = new Map<string, ToolTraits>();

/**
 * Says what a tool's calls are like. It stands beside the tool's record and takes effect when that module loads. It
 * goes by name, so that old conversations can be shown without the tool, and so that a host's tool in place of a
 * built-in one is approved and logged with the same care.
 */
export function defineTraits(name: string, traits: ToolTraits): void {
  known.set(name, traits);
}

export function traitsOf(name: string): ToolTraits {
  return known.get(name) ?? {};
}
