import { t } from '../../core/i18n/translate.ts';
import { fetchServer } from '../../widgets/failed-response.ts';
import { fileOpUrl } from '../files/file-urls.ts';
import { osAlert, osConfirm } from './dialogs.ts';
import { PICK_HOME, pickBasename, pickIsAbsolute, pickNormPath } from './pick-paths.ts';
import { pushDialog } from './queue.ts';

interface PickOptions {
  title?: string;
  /** Where the dialog opens. */
  path?: string;
}

export interface PickOpenOptions extends PickOptions {
  multiple?: boolean;
  /** Extensions, separated by commas or spaces. */
  accept?: string;
}

export interface PickDirOptions extends PickOptions {
  /** Another name for `path`. */
  startPath?: string;
}

export interface PickSaveOptions extends PickOptions {
  suggestedName?: string;
  accept?: string;
  /** Says what is wrong with a path, or nothing when it will do. */
  validate?: (path: string) => string | undefined | Promise<string | undefined>;
  validationTitle?: string;
}

/** Settles with `path`, or with `paths` when `multiple` is set; with null when cancelled. */
export function pickOpen({ title, path, multiple, accept }: PickOpenOptions = {}) {
  return pushDialog({
    type: 'pick',
    mode: 'open',
    title: title || t('pickOpenTitle'),
    startPath: path || '.',
    multiple: Boolean(multiple),
    accept: accept || '',
  });
}

export function pickDir({ title, path, startPath }: PickDirOptions = {}): Promise<{ path: string } | null> {
  return pushDialog({
    type: 'pick',
    mode: 'dir',
    title: title || t('pickDirTitle'),
    startPath: path || startPath || '.',
  });
}

/** Asks until the user has cancelled, or named a valid path that is free or that they agree to overwrite. */
export async function pickSave(options: PickSaveOptions = {}): Promise<{ path: string } | null> {
  const chosen = await pushDialog({
    type: 'pick',
    mode: 'save',
    title: options.title || t('pickSaveTitle'),
    startPath: options.path || '.',
    suggestedName: options.suggestedName || 'untitled.txt',
    accept: options.accept || '',
  });
  if (!chosen?.path) return null;

  const { path, exists } = chosen;
  const name = pickBasename(path);
  const objection = await options.validate?.(path);
  if (objection) await osAlert(objection, options.validationTitle || t('pickSaveTitle'));
  else if (!exists || (await osConfirm(t('pickOverwriteMessage', { name }), t('pickOverwriteTitle')))) return { path };

  return pickSave({ ...options, path, suggestedName: name });
}

let homePath: Promise<string> | undefined;

/** The absolute path of the user's home, asked for once. Empty when unknown: the picker then shows plain paths. */
export function pickFetchHomePath(): Promise<string> {
  homePath ??= probeHomePath().catch(() => '');
  return homePath;
}

async function probeHomePath(): Promise<string> {
  const response = await fetchServer(fileOpUrl(PICK_HOME, 'stat'));
  const stat: { path?: string } = response.ok ? await response.json() : {};
  const path = pickNormPath(stat.path);
  return pickIsAbsolute(path) ? path : '';
}
