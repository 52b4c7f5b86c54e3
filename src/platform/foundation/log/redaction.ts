import { isPlainObject } from '../../../common/json.ts';
import { redactSecrets } from '../config/redact.ts';
import { CLOSING_MARKS, SHELL_ARGUMENT, withQuotations } from './quotations.ts';

// These patterns see outside text, so each must run in linear time. Where a failed match would be retried
// from every later start, the pattern takes the failing stretch too and its replacement hands it back.

type Rule = (text: string) => string;

const PROVIDER_KEY = /\b[spr]k-[\w-]{8,}\b/g;

const IN_SEGMENT = String.raw`[^|;&\r\n]`;
const BLANK = String.raw`[^\S\r\n]`;

/** Puts `mask` in place of every match, keeping the match's first group, if it has one, in front. */
function masking(pattern: RegExp, mask = '***'): Rule {
  // By hand, because `replace` costs four times as much for each match once there are ten thousand of them.
  return (text) => {
    let masked = '';
    let end = (pattern.lastIndex = 0);
    for (let match; (match = pattern.exec(text)); end = pattern.lastIndex) {
      masked += text.slice(end, match.index) + (match[1] ?? '') + mask;
    }
    return masked + text.slice(end);
  };
}

/** Masks a match only when it reached the pattern's one group. */
function whenComplete(pattern: RegExp): Rule {
  return (text) => text.replace(pattern, (match, ending?: string) => (ending ? '***' : match));
}

/** The value may stand behind the end of a quotation, as in `"Token: "$TOKEN`. */
function argumentAfter(lead: RegExp): Rule {
  return masking(new RegExp(`(${lead.source}[${CLOSING_MARKS}]?)${SHELL_ARGUMENT}`, `g${lead.flags}`));
}

/** Masks the values of an option wherever it stands between a program's name and the end of its command. */
function optionOf(
  program: RegExp,
  option: RegExp,
  { value = SHELL_ARGUMENT, mask = (_value: string): string => '***' } = {},
): Rule {
  const given = `(${BLANK}${option.source})(${value})`;
  const command = new RegExp(String.raw`\b(?:${program.source})\b(?:${given}|${IN_SEGMENT})*`, 'gi');
  const values = new RegExp(given, 'gi');
  return (text) =>
    text.replace(command, (segment) => segment.replace(values, (_, lead: string, found: string) => lead + mask(found)));
}

function maskAfterUserName(argument: string): string {
  const colon = argument.indexOf(':');
  if (colon < 0) return argument;
  const quote = /^[\uFDD0\uFDD2"'][^]*([\uFDD1\uFDD3"'])$/.exec(argument)?.[1] ?? '';
  return `${argument.slice(0, colon)}:***${quote}`;
}

const PRIVATE_KEY = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----([^]*?)(?:(-----END [A-Z0-9 ]*PRIVATE KEY-----)|$)/g;

/** Only what looks like a key goes: two made-up marker lines must not hide the commands between them. */
function maskPrivateKeys(text: string): string {
  return text.replace(PRIVATE_KEY, (match, body: string, end?: string) => {
    if (!end) return match;
    const others = body.split(/\s+|\\n/).filter((part) => !/^[\w+/=]{16,}$|^$/.test(part));
    const onlyKey = others.length === 0 || (others.length === 1 && /^[\w+/=]+$/.test(others.join()));
    return onlyKey ? '***' : match.replace(/[\w+/=]{16,}/g, '***');
  });
}

const NET_USER = new RegExp(
  String.raw`(\bnet(?:\.exe)?\s+user\s+${SHELL_ARGUMENT})(?:(\s+)(?![/*])${SHELL_ARGUMENT})?`,
  'gi',
);

function maskNetUserPassword(text: string): string {
  return text.replace(NET_USER, (match, lead: string, gap?: string) => (gap ? `${lead}${gap}***` : match));
}

/** Each rule works on the output of the one before. */
function applyRules(rules: Rule[], text: string): string {
  try {
    return rules.reduce((redacted, rule) => rule(redacted), text);
  } catch {
    // A single match of many megabytes exhausts the matcher's stack. What cannot be checked is not logged.
    return '***';
  }
}

export const maskProviderKeys = masking(PROVIDER_KEY);

/** Credentials that are known by their own form. */
const TOKEN_RULES: Rule[] = [
  maskProviderKeys,
  masking(/\b(?:AKIA|ASIA)[A-Z0-9]{16}\b/g),
  masking(/\bgh[pousr]_[A-Za-z0-9]{20,}\b/g),
  masking(/\bxox[abprs]-[A-Za-z0-9-]{10,}\b/g),
  masking(/(Bearer|Basic)\s+[\w.~+/=-]{8,}/gi, ' ***'),
  whenComplete(/\beyJ[\w-]{8,}(\.[\w-]{8,}\.[\w-]{8,}\b)?/g),
  maskPrivateKeys,
  masking(/(\bset\s+"\w*(?:PASSWORD|PASSWD|PWD|PASS|TOKEN|SECRET|API_KEY)=)[^"\r\n]*(?:"|$)/gi, '***"'),
];

/** Credentials that are known by what stands before them. */
const VALUE_RULES: Rule[] = [
  argumentAfter(/(?:api[_-]?key|password|passwd|secret|token|authorization)\s*(?:["'\uFDD1\uFDD3]\s*)?[:=]\s*/i),
  masking(/([?&](?:password|passwd|token|api[_-]?key|secret)=)[^&\s\uFDD0-\uFDD3]{4,}/gi),
  masking(/(:\/\/(?<=[a-z][a-z0-9+.-]*:\/\/)[^\s:@/\uFDD0-\uFDD3]*:)[^\s@/\uFDD0-\uFDD3]+@/gi, '***@'),
  argumentAfter(/--(?:password|passwd|pass|token|api-?key|secret|auth-token)(?:\s+|=)(?!-)/i),
  optionOf(/mysql|mysqldump|mariadb|mysqladmin/, /-p/),
  optionOf(/sshpass/, /-p\s*/),
  optionOf(/curl/, /(?:-u|--user)(?:\s+|=)/, { mask: maskAfterUserName }),
  argumentAfter(/(?:PWD|PASS)\s*=\s*/),
  maskNetUserPassword,
  optionOf(/redis-cli/, /AUTH\s+/, { value: `${IN_SEGMENT}+` }),
  optionOf(/redis-cli/, /-a\s+/),
  argumentAfter(/IDENTIFIED\s+BY\s+/i),
  argumentAfter(/\/(?:pass|password|pwd):/i),
];

/** The same structure with every string, at any depth, redacted. Member names stay. */
export function redactJsonStrings(value: unknown): unknown {
  if (typeof value === 'string') return redactLoggedText(value);
  if (Array.isArray(value)) return value.map(redactJsonStrings);
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, redactJsonStrings(member)]));
}

const valueRules: Rule = (text) => withQuotations(text, (marked) => applyRules(VALUE_RULES, marked));

function redactAsJson(text: string): string | null {
  const trimmed = text.trim();
  const brackets = `${trimmed.at(0)}${trimmed.at(-1)}`;
  if (brackets !== '{}' && brackets !== '[]') return null;
  try {
    return JSON.stringify(redactJsonStrings(redactSecrets(JSON.parse(trimmed))));
  } catch {
    // It only looked like JSON, or nests too deeply to walk: the text rules take it.
    return null;
  }
}

/**
 * Replaces by "***" every credential that can be told by its shape. JSON is redacted member by member and comes
 * back compact, so that escaping neither hides a credential nor is broken by the replacement.
 */
export function redactLoggedText(text: string | null | undefined): string {
  const whole = text ?? '';
  return redactAsJson(whole) ?? applyRules([...TOKEN_RULES, valueRules], whole);
}

export const RESOURCE_MAX = 2000;

const KEY_VALUE = new RegExp(
  String.raw`(?<![a-z0-9])(key|api[_-]?key|token|password|secret)\s*=\s*${SHELL_ARGUMENT}`,
  'gi',
);

const RESOURCE_RULES: Rule[] = [
  redactLoggedText,
  masking(/\b(Bearer)\s+\S+/gi, ' ***'),
  masking(PROVIDER_KEY),
  (text) => withQuotations(text, masking(KEY_VALUE, '=***')),
  masking(/(?<![a-z0-9])[0-9a-f]{32,}(?![a-z0-9])/gi),
  // Without the solidus, so that paths survive.
  masking(/(?<![a-z0-9+])[a-z0-9+]{32,}={0,2}(?![a-z0-9+=])/gi),
];

/** The stricter redaction of what a security decision was about: anything that looks like a key goes, too. */
export function redactResource(raw: string | null | undefined): string {
  return applyRules(RESOURCE_RULES, raw ?? '').slice(0, RESOURCE_MAX);
}
