/*
 * Turns a properties record into label and value pairs for display. factsOf chooses by `kind`
 * between the rows of a file and those of an app; labels stay message keys, while values are
 * finished text.
 */
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import type { AppProperties } from '../../core/records/desktop.ts';
import { PICK_OSTREL } from '../../services/dialogs/pick-paths.ts';
import { formatSize, formatTime, HOUR_AND_MINUTE, NUMERIC_DATE, UNKNOWN } from '../formats.ts';

type Fact = [label: MessageKey, value: string];

const dated = (time: number | undefined) => formatTime(time, { ...NUMERIC_DATE, ...HOUR_AND_MINUTE });

export function kindLabel({ kind, isDir }: AppProperties): string {
  if (kind === 'file') return t(isDir ? 'filePropsKindDir' : 'filePropsKindFile');
  return t(kind === 'user' ? 'appPropsKindUser' : 'appPropsKindBuiltin');
}

/** The cells of the panel's grid. */
export function factsOf(record: AppProperties): Fact[] {
  return record.kind === 'file' ? fileFacts(record) : appFacts(record);
}

function fileFacts({ title, dir, isDir, missing, size, mtime }: AppProperties): Fact[] {
  // Takes the last extension only: `a.tar.gz` gives `GZ`. A name without one, or with other signs
  // than letters and digits in it, gets the general label.
  const type = /\.([a-z\d]+)$/i.exec(title)?.[1]?.toUpperCase() ?? t('filePropsTypeFile');
  const facts: Fact[] = [['filePropsType', isDir ? t('filePropsTypeDir') : type]];
  // A folder has no size row at all, whereas a missing file keeps the row with an unknown value.
  if (!isDir) facts.push(['filePropsSize', missing ? UNKNOWN : formatSize(size)]);
  facts.push(
    ['filePropsMtime', dated(mtime)],
    ['filePropsWhere', t(dir.startsWith(PICK_OSTREL) ? 'filePropsInOstrel' : 'filePropsInWorkspace')],
  );
  return facts;
}

function appFacts({ kind, id, window, enabled, installedAt, updatedAt }: AppProperties): Fact[] {
  // A width or height that is absent or 0 makes the whole window size unknown.
  const facts: Fact[] = [
    ['appPropsId', id],
    ['appPropsWindow', window?.width && window.height ? `${window.width} × ${window.height}` : UNKNOWN],
    ['appPropsStatus', t(enabled ? 'appPropsEnabled' : 'appPropsDisabled')],
  ];
  // Built-in apps end with three rows; user apps get these two dates as well.
  if (kind === 'user') facts.push(['appPropsInstalled', dated(installedAt)], ['appPropsUpdated', dated(updatedAt)]);
  return facts;
}
