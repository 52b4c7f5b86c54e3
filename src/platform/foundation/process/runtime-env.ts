import { asRecord, asText } from '../../../common/json.ts';
import type { Translate } from '../i18n/i18n.ts';
import { liftIdleTimeouts, useEnvProxy } from './http-client.ts';
import { startupProxyEnv } from './startup-proxy.ts';

type Env = NodeJS.ProcessEnv;

const PROXY_KEYS = ['HTTP_PROXY', 'http_proxy', 'HTTPS_PROXY', 'https_proxy', 'ALL_PROXY', 'all_proxy'];
const PROXY_SETTINGS = [...PROXY_KEYS, 'NO_PROXY', 'no_proxy', 'NODE_USE_ENV_PROXY'];
const LOOPBACK_HOSTS = 'localhost,127.0.0.1,::1';

export interface RuntimeWarning {
  code: 'noProxyFallback' | 'proxyFlagMissing' | 'nodeNoEnvProxy' | 'proxyUnusable';
  params?: { value?: string; version?: string };
}

export interface RuntimeEnvResult {
  applied: Record<string, string>;
  rejected: string[];
  warnings: RuntimeWarning[];
}

interface RuntimeConfig {
  runtime?: { env?: unknown };
}

interface EnvOptions {
  env?: Env;
  nodeVersion?: string;
}

let httpClientIsSetUp = false;

/** Anything else could change which programs and libraries run, or which certificates are trusted. */
export function isRuntimeEnvKeyAllowed(key = ''): boolean {
  return PROXY_SETTINGS.includes(key) || /^OSTREL_[A-Z0-9_]+$/.test(key);
}

/** Whether this version of Node.js honours `NODE_USE_ENV_PROXY`. */
export function nodeSupportsEnvProxy(version = process.versions.node): boolean {
  const [major = 0, minor = 0] = version.split('.').map((part) => Number(part) || 0);
  return major >= 24 || (major === 22 && minor >= 21);
}

function hasProxy(env: Env): boolean {
  return PROXY_KEYS.some((key) => env[key]);
}

/** Why a proxy that is set will not be used. */
export function proxyEnvIssues({
  env = process.env,
  nodeVersion = process.versions.node,
}: EnvOptions = {}): RuntimeWarning[] {
  if (!hasProxy(env)) return [];
  if (env.NODE_USE_ENV_PROXY !== '1') return [{ code: 'proxyFlagMissing' }];
  return nodeSupportsEnvProxy(nodeVersion) ? [] : [{ code: 'nodeNoEnvProxy', params: { version: nodeVersion } }];
}

export function describeRuntimeWarning({ code, params }: RuntimeWarning, t: Translate): string {
  return t(`runtime.${code}`, { value: params?.value, version: params?.version });
}

function setUpHttpClient(env: Env): RuntimeWarning[] {
  httpClientIsSetUp = true;
  const unusable = hasProxy(env) && env.NODE_USE_ENV_PROXY === '1' && !useEnvProxy(env);
  liftIdleTimeouts();
  return unusable ? [{ code: 'proxyUnusable' }] : [];
}

/**
 * Puts the allowed variables of `runtime.env` into an environment. The first call on the process's own also sets up
 * its HTTP client; a later change of the proxy reaches children, but this process only through a restart.
 */
export function applyRuntimeEnv(
  config: RuntimeConfig,
  { env = process.env, nodeVersion }: EnvOptions = {},
): RuntimeEnvResult {
  // Taken now, because the guarded fetcher, which goes by the settings at launch, may load much later.
  startupProxyEnv();
  const applied: Record<string, string> = {};
  const rejected: string[] = [];
  const warnings: RuntimeWarning[] = [];

  for (const [name, value] of Object.entries(asRecord(config.runtime?.env))) {
    const key = name.trim();
    if (value == null || !key) continue;
    const text = asText(value);
    if (!isRuntimeEnvKeyAllowed(key)) rejected.push(key);
    else if (text) env[key] = applied[key] = text;
  }

  if (hasProxy(env) && !env.NO_PROXY && !env.no_proxy) {
    env.NO_PROXY = applied.NO_PROXY = LOOPBACK_HOSTS;
    warnings.push({ code: 'noProxyFallback', params: { value: LOOPBACK_HOSTS } });
  }
  warnings.push(...proxyEnvIssues({ env, nodeVersion }));
  if (env === process.env && !httpClientIsSetUp) warnings.push(...setUpHttpClient(env));
  return { applied, rejected, warnings };
}

/** The proxy settings that will hold after a restart. The process is not touched. */
export function previewRuntimeEnv(
  config: RuntimeConfig,
  { baseEnv = process.env, nodeVersion }: { baseEnv?: Env; nodeVersion?: string } = {},
): RuntimeEnvResult & { env: Env } {
  const env = Object.fromEntries(PROXY_SETTINGS.filter((key) => baseEnv[key]).map((key) => [key, baseEnv[key]]));
  return { env, ...applyRuntimeEnv(config, { env, nodeVersion }) };
}

/** Up to the last "@", since a password may hold one itself. */
function hidePassword(proxy = ''): string {
  return proxy.replace(/^((?:\w+:\/\/)?[^:/@]*):(?!\/\/).*@/, '$1:***@');
}

/** The proxy settings on one line, without passwords; empty when no proxy is set. */
export function describeProxyEnv(env: Env = process.env): string {
  const items = PROXY_KEYS.filter((key) => env[key]).map((key) => `${key}=${hidePassword(env[key])}`);
  if (items.length === 0) return '';
  const bypass = env.NO_PROXY || env.no_proxy;
  if (bypass) items.push(`NO_PROXY=${bypass}`);
  return [...items, `NODE_USE_ENV_PROXY=${env.NODE_USE_ENV_PROXY || 0}`].join(' ');
}
