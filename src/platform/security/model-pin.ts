import { timingSafeEqual } from 'node:crypto';
import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import type { Config } from '../../common/config.ts';
import { asRecord, asText, type DeepPartial } from '../../common/json.ts';
import { atomicConfigWrite } from '../foundation/atomic-file.ts';
import { configKey } from '../foundation/config/secret-key.ts';
import { hmacSha256Hex } from '../foundation/digest.ts';
import { readJsonSafe } from '../foundation/json-file.ts';

interface ModelIdentity {
  model: string;
  type: string;
  baseURL: string;
}

export interface ModelIntegrity {
  /** False only when a model is pinned and the record does not vouch for this configuration. */
  ok: boolean;
  state: 'nokey' | 'missing' | 'created' | 'same' | 'changed' | 'tampered';
  /** For "changed" and "tampered": the identity as the record has it. */
  from?: unknown;
  to: ModelIdentity;
}

type PinnedConfig = DeepPartial<Pick<Config, 'llm' | 'security'>>;

/** Who really answers for the default model. */
export function modelIdentity({ llm }: PinnedConfig): ModelIdentity {
  const model = asText(llm?.defaultModel);
  const [name = ''] = model.split('/', 1);
  const provider = llm?.providers?.[name];
  return { model, type: provider?.type || 'openai', baseURL: asText(provider?.baseURL) };
}

/**
 * Compares the default model's identity with the signed record beside the configuration file, so that an edit of
 * that file alone cannot send conversations elsewhere unnoticed. Without a pin, the record follows. Never throws.
 */
export function checkModelIntegrity(config: PinnedConfig, configPath?: string): ModelIntegrity {
  const to = modelIdentity(config);
  const pinned = asText(config.security?.modelPin).trim() !== '';
  const key = configPath && existsSync(configPath) ? configKey(configPath) : undefined;
  if (!configPath || !key) return { ok: !pinned, state: 'nokey', to };

  const file = join(dirname(resolve(configPath)), 'model-pin.json');
  const { identity: from, mac } = asRecord(readJsonSafe(file));
  const genuine = Boolean(from) && isSignatureOf(mac, from, key);
  if (genuine && JSON.stringify(from) === JSON.stringify(to)) return { ok: true, state: 'same', to };
  if (!pinned) writeRecord(file, to, key);
  if (!from) return { ok: !pinned, state: pinned ? 'missing' : 'created', to };
  return { ok: !pinned, state: genuine ? 'changed' : 'tampered', from, to };
}

function sign(identity: unknown, key: Buffer): string {
  return hmacSha256Hex(key, JSON.stringify(identity));
}

function isSignatureOf(mac: unknown, identity: unknown, key: Buffer): boolean {
  if (typeof mac !== 'string' || !/^[0-9a-f]{64}$/i.test(mac)) return false;
  return timingSafeEqual(Buffer.from(mac, 'hex'), Buffer.from(sign(identity, key), 'hex'));
}

function writeRecord(file: string, identity: ModelIdentity, key: Buffer): void {
  try {
    atomicConfigWrite(file, JSON.stringify({ identity, mac: sign(identity, key) }, null, 2));
  } catch {
    // The change is reported again at the next start, which is all that a lost record costs.
  }
}
