/*
 * Turns facts about the machine, the date and the terminal into lines for the environment context.
 * Most are read from the process at each call; the shell's environment, the date and the terminal
 * can be passed in instead. Only the time zone's name is kept between calls.
 */
import { release } from 'node:os';
import { localDayKey, twoDigits } from '../../common/time.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { isEmbeddedNode, resolveNodeBinary } from '../../platform/foundation/process/runtime-probe.ts';
import type { TerminalFacts } from './args.ts';
import { lines } from './sections.ts';

/**
 * Any other platform appears under Node's own name for it, such as freebsd.
 */
const SYSTEM_NAMES: Partial<Record<NodeJS.Platform, string>> = { darwin: 'macOS', linux: 'Linux', win32: 'Windows' };

/**
 * The last name found, together with the TZ value it was found under.
 */
let zone: { setting: string | undefined; name: string } | undefined;

/** The operating system, script runtime, shell and time zone. */
export function runtimeLines(t: Translate): string {
  const { platform, arch } = process;
  return lines(
    t('prompt.runtimeTitle'),
    t('prompt.os', { name: SYSTEM_NAMES[platform] ?? platform, platform, arch, release: release() }),
    isEmbeddedNode() ? desktopRuntimeLines(t) : t('prompt.node', { version: process.version }),
    t('prompt.shell', { shell: defaultShellName() }),
    platform === 'win32' && t('prompt.windowsMxc'),
    t('prompt.timezone', { timezone: timeZoneName(), offset: utcOffset(new Date()) }),
  );
}

export function defaultShellName({ platform = process.platform, env = process.env } = {}): string {
  // Node ignores case in process.env on Windows, but not in a plain object passed as env, hence
  // both spellings.
  return platform === 'win32' ? env.ComSpec || env.COMSPEC || 'cmd.exe' : env.SHELL || 'sh';
}

/** The day, and never the time, which would spoil the provider's prompt cache at every call. */
export function dateLine(t: Translate, now = new Date()): string {
  // getDay counts from 0 for Sunday, so the translated list of weekdays must begin with Sunday.
  return t('prompt.currentDate', {
    date: localDayKey(now),
    weekday: t('prompt.weekdays').split(',')[now.getDay()] ?? '',
  });
}

export function terminalLine(t: Translate, { term, cols, rows, color, trueColor } = processTerminal()): string {
  return t('prompt.terminal', {
    term,
    cols,
    rows,
    color: color
      ? t('prompt.colorSupported', { trueColor: trueColor ? t('prompt.trueColor') : '' })
      : t('prompt.colorUnsupported'),
    ansi: color ? t('prompt.ansiHint') : '',
  });
}

function processTerminal(): TerminalFacts {
  const { stdout, env } = process;
  // When output is piped, stdout has no size and is no TTY: the size becomes 80 by 24 and colour
  // is off. The mere presence of NO_COLOR also turns colour off.
  return {
    cols: stdout.columns || 80,
    rows: stdout.rows || 24,
    term: env.TERM || 'unknown',
    color: stdout.isTTY && env.NO_COLOR === undefined,
    trueColor: /truecolor|24bit/i.test(env.COLORTERM ?? ''),
  };
}

function desktopRuntimeLines(t: Translate): string {
  const path = resolveNodeBinary();
  const nodeStatus = path ? t('prompt.nodeDesktopFound', { path }) : t('prompt.nodeDesktopMissing');
  return lines(t('prompt.nodeDesktop', { version: process.version, nodeStatus }), t('prompt.desktopNoCli'));
}

/** Remembered, because making a date formatter costs more than all the rest of the prompt. */
function timeZoneName(): string {
  const setting = process.env.TZ;
  // A changed TZ makes the remembered name stale, so it is looked up again.
  if (!zone || zone.setting !== setting) {
    zone = { setting, name: new Intl.DateTimeFormat().resolvedOptions().timeZone || setting || 'Local' };
  }
  return zone.name;
}

function utcOffset(now: Date): string {
  // The offset is positive west of Greenwich, so the sign is turned: -330 gives UTC+05:30, and 300
  // gives UTC-05:00. It is not remembered like the name, because daylight saving changes it.
  const west = now.getTimezoneOffset();
  const minutes = Math.abs(west);
  return `UTC${west > 0 ? '-' : '+'}${twoDigits(Math.floor(minutes / 60))}:${twoDigits(minutes % 60)}`;
}
