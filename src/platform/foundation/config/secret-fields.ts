import { asRecord } from '../../../common/json.ts';
import { isSecretName } from '../../../common/secret-names.ts';

/** A text in a configuration tree, and the means to put another in its place. */
export interface SecretField {
  text: string;
  replace(text: string): void;
}

/** The providers' API keys. They are stored in plain; only older releases sealed them. */
export function modelKeyFields(config: unknown): SecretField[] {
  const { providers } = asRecord(asRecord(config).llm);
  return members(providers).flatMap((provider) => textField(asRecord(provider), 'apiKey'));
}

/** What is sealed on disk: the web token, and the credentials of channel plugins and MCP servers. */
export function credentialFields(config: unknown): SecretField[] {
  const { web, plugins, mcp } = asRecord(config);
  return [
    ...textField(asRecord(web), 'token'),
    ...members(plugins).flatMap((plugin) => namedFields(plugin)),
    ...members(asRecord(mcp).servers).flatMap(serverFields),
  ];
}

function members(value: unknown): unknown[] {
  return Object.values(asRecord(value));
}

function textField(holder: object, key: string): SecretField[] {
  const text: unknown = Reflect.get(holder, key);
  return typeof text === 'string' ? [{ text, replace: (next) => void Reflect.set(holder, key, next) }] : [];
}

function serverFields(server: unknown): SecretField[] {
  const headers = asRecord(asRecord(server).headers);
  return [...namedFields(asRecord(server).env), ...Object.keys(headers).flatMap((name) => textField(headers, name))];
}

/** The texts, at any depth, that stand under a secret name. The items of a list stand under the list's name. */
function namedFields(node: unknown, nodeName = ''): SecretField[] {
  if (typeof node !== 'object' || node === null) return [];
  return Object.entries(node).flatMap(([key, member]) => {
    const name = Array.isArray(node) ? nodeName : key;
    return typeof member === 'string' && isSecretName(name) ? textField(node, key) : namedFields(member, name);
  });
}
