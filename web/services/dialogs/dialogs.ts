// The shell's own alert, confirm and prompt. Apps call these from plain JavaScript, so any value is taken as a text.

import type { PromptField } from '../../core/records/dialog.ts';
import { pushDialog } from './queue.ts';

export interface ButtonSpec {
  id: string;
  label: string;
  primary?: boolean;
}

export interface CheckSpec {
  id: string;
  label: string;
  /** Ticked unless false. */
  on?: boolean;
}

/** What a choice with check boxes settles with, unless it is cancelled: the button and the ticked boxes. */
export interface CheckedChoice {
  id: string;
  checked: string[];
}

const text = (value: unknown) => String(value ?? '');

function nonEmpty<Item>(list: Item[] | undefined): list is Item[] {
  return Array.isArray(list) && list.length > 0;
}

export function osAlert(message: unknown, title?: string, format?: 'text' | 'md' | 'markdown'): Promise<void> {
  const markdown = format === 'md' || format === 'markdown';
  return pushDialog({ type: 'alert', title: text(title), message: text(message), format: markdown ? 'md' : 'text' });
}

export function osConfirm(message: unknown, title?: string): Promise<boolean> {
  return pushDialog({ type: 'confirm', title: text(title), message: text(message) });
}

/** Settles with the id of the chosen button, or with "cancel". */
export function osChoose(message: unknown, buttons: ButtonSpec[], extra?: { title?: string }): Promise<string>;
export function osChoose(
  message: unknown,
  buttons: ButtonSpec[],
  extra: { title?: string; checks: CheckSpec[] },
): Promise<CheckedChoice | 'cancel'>;
export function osChoose(
  message: unknown,
  buttons: ButtonSpec[],
  extra?: { title?: string; checks?: CheckSpec[] },
): Promise<string | CheckedChoice> {
  const labelled = ({ id, label }: ButtonSpec | CheckSpec) => ({ id: text(id), label: text(label) });
  const checks = extra?.checks;
  return pushDialog({
    type: 'choose',
    title: text(extra?.title),
    message: text(message),
    buttons: nonEmpty(buttons) ? buttons.map((button) => ({ ...labelled(button), primary: !!button.primary })) : [],
    ...(nonEmpty(checks) && { checks: checks.map((check) => ({ ...labelled(check), on: check.on !== false })) }),
  });
}

/** Settles with what was typed, untrimmed, or with null. With `fields` that is one text for each of them. */
export function osPrompt(message: unknown, defaultValue?: unknown, title?: string): Promise<string | null>;
export function osPrompt(
  message: unknown,
  defaultValue: unknown,
  title: string | undefined,
  fields: PromptField[],
): Promise<string[] | null>;
export function osPrompt(
  message: unknown,
  defaultValue?: unknown,
  title?: string,
  fields?: PromptField[],
): Promise<string | string[] | null> {
  return pushDialog({
    type: 'prompt',
    title: text(title),
    message: text(message),
    defaultValue: text(defaultValue),
    ...(nonEmpty(fields) && { fields }),
  });
}
