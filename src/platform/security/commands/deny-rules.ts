/*
 * Decides whether a command breaks a deny rule, given the rule's name. Rules about a line as a
 * whole go through `matchesWholeRule`, the others through `matchesDenyRule` one segment at a time,
 * so a caller needs both to cover every rule. A segment rule becomes a matcher: the SQL check, a
 * check on one program's arguments, or else a glob. Matchers are kept in a map that lasts as long
 * as the module.
 */
import { globToRegExp } from '../../../common/glob.ts';
import type { NormalizedCommand } from './normalize.ts';

type Matcher = (command: NormalizedCommand) => boolean;

const SQL_CLIENTS = new Set(['sqlite3', 'psql', 'mysql', 'mariadb', 'sqlcmd', 'clickhouse-client']);
const SQL_STATEMENT = /^(?:delete from|insert into|update \S+ set|drop |truncate )/;
const SQL_WRITE =
  /\b(?:delete\s+from|insert\s+into|update\s+\S+\s+set|drop\s+(?:table|database|schema)|truncate|alter\s+table)\b/;

const DECODER = /base64\s+(?:-d|--decode)|xxd\s+-r|openssl\s+(?:enc\s+)?-d/i;
const INTERPRETER = /^(?:\S*\/)?(?:sh|bash|zsh|dash|ksh|python3?|perl|ruby|node|iex|powershell|pwsh)\b/i;

const CURL_DATA_OPTION = /^(?:--data(?:-binary|-raw|-ascii|-urlencode)?|--upload-file|--form|-[dtf])$/;
const CURL_FILE_VALUE = /^(?:[^=]*=)?[@<]/;
const CURL_JOINED_FILE = /^(?:--data[^=]*=|-d)@/;
/** Case matters here (`-t` is a telnet option); the letters before the `T` are options that take no value. */
const CURL_UPLOAD = /^(?:-[sSfkLvigNn#46]*T|--upload-file)/;

/** Rules about how the parts of a line work together. */
const WHOLE_RULES = new Map<string, (line: string) => boolean>([
  ['reverse-shell', (line) => /\/dev\/(?:tcp|udp)\//i.test(line)],
  ['decode-exec', pipesDecodedText],
]);

const encodedScript: Matcher = anyArg(/^-(?:e|en|enc|encodedcommand)$/);

/** Rules named after a program that is only dangerous with certain arguments. */
const PROGRAM_RULES = new Map<string, Matcher>([
  ['format', () => true],
  ['diskpart', () => true],
  ['rundll32', () => true],
  ['diskutil', firstArg(/^(?:erase|partition|zerodisk|secureerase)/)],
  ['dd', anyArg(/^of=\/dev\//)],
  ['del', anyArg(/^\/[fq]/)],
  ['powershell', encodedScript],
  ['pwsh', encodedScript],
  ['nc', anyArg(/^-[^-]*e/)],
  ['ncat', anyArg(/^(?:-[^-]*[ec]|--(?:sh-|lua-)?exec$)/)],
  ['socat', anyArg(/^(?:exec|system):/)],
  ['chmod', (command) => isRecursive(command) && hasArg(command, '777')],
  ['iptables', anyArg(/^(?:-[fxp]|--flush)$/)],
  ['csrutil', firstArg(/^disable$/)],
  ['spctl', anyArg(/^--(?:master|global)-disable$/)],
  ['reg', firstArg(/^(?:delete|add|import|restore)$/)],
  ['vssadmin', firstArg(/^delete$/)],
  ['curl', uploadsLocalFile],
  ['wget', anyArg(/^--(?:post|body)-file(?:=|$)/)],
]);

/**
 * Finds the letter anywhere in a group of short options, as in `-fr`. `anyArg` lowercases first,
 * so `-R` counts too.
 */
const isRecursive = anyArg(/^(?:-[^-]*r|--recursive$)/);
const isForced = anyArg(/^(?:-[^-]*f|--force$)/);

const matchers = new Map<string, Matcher>();

/** Whether a rule about the line as a whole matches it. */
export function matchesWholeRule(rule: string, command: string): boolean {
  return WHOLE_RULES.get(rule)?.(command) ?? false;
}

/** Whether a rule about single commands matches one segment of a line. */
export function matchesDenyRule(rule: string, segment: NormalizedCommand): boolean {
  let matches = matchers.get(rule);
  if (!matches) matchers.set(rule, (matches = segmentMatcher(rule)));
  return matches(segment);
}

function segmentMatcher(rule: string): Matcher {
  // Without this, the name of a whole-line rule would fall through and be read as a glob.
  if (WHOLE_RULES.has(rule)) return () => false;
  if (rule === 'sql') return writesSql;
  const forProgram = PROGRAM_RULES.get(rule);
  if (forProgram) return (segment) => segment.bin === rule && forProgram(segment);
  const glob = globToRegExp(rule.toLowerCase());
  return (segment) => {
    const { bin, written, text } = segment;
    // Judged by options, not by text, so `rm -f -r x` matches as well. Recursion on `/` counts
    // even without force.
    if (rule === 'rm -rf *' && bin === 'rm') return isRecursive(segment) && (isForced(segment) || hasArg(segment, '/'));
    if (rule === 'mkfs *' && /^mkfs(?:\.|$)/.test(bin)) return true;
    return glob.test(written) || glob.test(text);
  };
}

function hasArg({ raw }: NormalizedCommand, wanted: string): boolean {
  return raw().some((arg) => arg === wanted);
}

function anyArg(pattern: RegExp): Matcher {
  return ({ raw }) => raw().some((arg) => pattern.test(arg.toLowerCase()));
}

function firstArg(pattern: RegExp): Matcher {
  // A command without arguments is tested as an empty string.
  return ({ raw }) => pattern.test(raw().next().value?.toLowerCase() ?? '');
}

function writesSql({ bin, text }: NormalizedCommand): boolean {
  // Without a known client, the text must begin with the statement. After a client's name it may
  // stand anywhere, as in `psql -c "drop table x"`.
  return SQL_STATEMENT.test(text) || (SQL_CLIENTS.has(bin) && SQL_WRITE.test(text.slice(bin.length)));
}

function uploadsLocalFile({ raw }: NormalizedCommand): boolean {
  // Lowercased for the data options only; the upload test reads the raw arguments, where `-T` and
  // `-t` differ.
  const args = Array.from(raw(), (arg) => arg.toLowerCase());
  return (
    raw().some((arg) => CURL_UPLOAD.test(arg)) ||
    args.some(
      (arg, at) =>
        CURL_JOINED_FILE.test(arg) || (CURL_DATA_OPTION.test(arg) && CURL_FILE_VALUE.test(args[at + 1] ?? '')),
    )
  );
}

function pipesDecodedText(line: string): boolean {
  return line.split('|').some((stage, at, stages) => {
    // Only the last command of a stage feeds the pipe: in `ls; base64 -d x | sh` that is `base64
    // -d x`, and `sh` opens the next stage.
    const lastCommand = stage.slice(Math.max(stage.lastIndexOf(';'), stage.lastIndexOf('&')) + 1);
    return DECODER.test(lastCommand) && INTERPRETER.test(stages[at + 1]?.trimStart() ?? '');
  });
}
