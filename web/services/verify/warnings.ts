/*
 * Turns what a verification observed into warnings that sit beside its result without changing
 * whether it passed. Four independent checks each give one warning or null, and the collector
 * drops the nulls but keeps their order. The check for outside requests is also exported, for
 * callers that have just a list of addresses.
 */
import type { ConsoleEntry, RenderProbe, VerifyWarning } from '../../../src/common/app-verify.ts';
import { t } from '../../core/i18n/translate.ts';

/** What is worth mending in an app, though it is no reason to fail it. */
export function collectVerifyWarnings(
  render: RenderProbe | undefined,
  entries: readonly ConsoleEntry[],
  urls: readonly string[],
): VerifyWarning[] {
  const warnings = [consoleWarning(entries), externalWarning(urls), smallWarning(render), boundsWarning(render)];
  return warnings.filter((warning) => warning !== null);
}

function consoleWarning(entries: readonly ConsoleEntry[]): VerifyWarning | null {
  const errors = entries.filter(({ level }) => level === 'error');
  // The count covers all errors, while the detail quotes the first.
  if (!errors[0]) return null;
  return {
    code: 'CONSOLE_ERROR',
    text: t('appVerifyWarnConsoleError', { count: errors.length }),
    detail: errors[0].text,
  };
}

export function externalWarning(urls: readonly string[]): VerifyWarning | null {
  if (urls.length === 0) return null;
  const text = t('appVerifyWarnExternal', { count: urls.length });
  // At most three addresses are quoted; with five, the text still says five.
  return { code: 'RUNTIME_EXTERNAL_REQUEST', text, detail: urls.slice(0, 3).join(' ') };
}

function smallWarning(render: RenderProbe | undefined): VerifyWarning | null {
  // The first size is passed over, and the search stops at the first later one that overflows.
  const probe = render?.sizes?.slice(1).find(({ overflow }) => overflow);
  if (!probe?.overflow) return null;
  const { w, h, overflow } = probe;
  const detail = overflow.firstOffender ?? JSON.stringify(overflow.root ?? {});
  return { code: 'OVERFLOW_SMALL', text: t('appVerifyWarnSmallOverflow', { w, h }), detail };
}

function boundsWarning(render: RenderProbe | undefined): VerifyWarning | null {
  const { outOfBounds: count, firstOffender: detail = '' } = render?.overflow ?? {};
  // A missing probe and a count of 0 both give no warning.
  return count ? { code: 'OVERFLOW_OUT_OF_BOUNDS', text: t('appVerifyWarnOutOfBounds', { count }), detail } : null;
}
