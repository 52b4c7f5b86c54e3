import { isPlainObject } from '../../../common/json.ts';
import { isSecretName } from '../../../common/secret-names.ts';

const PROXY_NAME = /^(?:https?|all)_proxy$/i;
/** The scheme may be left out, and a password may hold an "@" itself. */
const PROXY_USER = /^([^/@]*\/\/)?[^/]*@/;
export const MASK = '***';

/** Whether a text is a secret itself, and not empty or the name of the variable that holds one. */
export function isLiteralSecret(text: string): boolean {
  return text !== '' && !text.startsWith('env:');
}

/** A copy that is safe to show or log. `keyName` is the name under which the value stands. */
export function redactSecrets<T>(value: T, keyName = ''): T {
  // Texts become other texts and nothing else changes, so the type holds.
  return redact(value, keyName, false) as T;
}

function redact(value: unknown, name: string, isHeader: boolean): unknown {
  if (typeof value === 'string') return redactText(value, name, isHeader);
  if (Array.isArray(value)) return value.map((item) => redact(item, name, isHeader));
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [key, redact(member, key, name === 'headers')]),
  );
}

function redactText(text: string, name: string, isHeader: boolean): string {
  if (isHeader || isSecretName(name)) return isLiteralSecret(text) ? MASK : text;
  // Only the user part of a proxy goes, since the host is what one needs to see.
  return PROXY_NAME.test(name) ? text.replace(PROXY_USER, `$1${MASK}@`) : text;
}
