/*
 * Gathers facts and problems about an installation and turns them into plain text. `doctorReport`
 * reads the configuration, the process environment and the disk into two lists of already
 * translated lines, and `renderDoctorReport` only lays those lists out. Both lists are worked out
 * independently from the same input, sharing `runtimeVariables` as their view of the configured
 * environment.
 */
import { existsSync } from 'node:fs';
import type { Config } from '../common/config.ts';
import { validateConfig } from '../platform/foundation/config/validation.ts';
import { probe } from '../platform/foundation/file-probe.ts';
import type { I18n, Translate } from '../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../platform/foundation/paths.ts';
import {
  describeProxyEnv,
  describeRuntimeWarning,
  isRuntimeEnvKeyAllowed,
  proxyEnvIssues,
} from '../platform/foundation/process/runtime-env.ts';

export interface DoctorInput {
  config: Config;
  paths: Pick<Paths, 'config'>;
  i18n: I18n;
  /** From whoever has the MCP servers running. */
  mcpStatus?: readonly { name: string; status: string; error?: string | null }[];
}

export interface DoctorReport {
  /** Facts about the installation. */
  header: string[];
  /** What should be mended. */
  issues: string[];
}

/** Looks the installation over. It only reads, and a bad configuration is a finding, not a failure. */
export function doctorReport(input: DoctorInput): DoctorReport {
  return { header: facts(input), issues: findings(input.config, input.i18n.t) };
}

export function renderDoctorReport({ header, issues }: DoctorReport, { t }: I18n): string {
  // Only `issues` decides the verdict. A configuration file reported as missing in the header does
  // not change it by itself.
  const verdict = t(issues.length > 0 ? 'index.doctor.issues' : 'index.doctor.ok');
  return [t('index.doctor.title'), ...header, '', verdict, ...issues.map((issue) => `  - ${issue}`)].join('\n');
}

function facts({ config, paths, i18n: { t }, mcpStatus = [] }: DoctorInput): string[] {
  const state = t(existsSync(paths.config) ? 'common.exists' : 'common.missing');
  const header = [
    `Node.js: ${process.version}`,
    t('index.doctor.configFile', { path: paths.config, state }),
    t('index.doctor.workspace', { workspace: config.security.workspaceRoot }),
    t('index.doctor.approval', { approval: config.security.approval }),
  ];

  // These names come from the configuration, while the lines below come from `mcpStatus`. Without
  // a status from the caller, the servers are still named but get no line of their own.
  const servers = Object.keys(config.mcp?.servers ?? {});
  if (servers.length > 0)
    header.push(t('index.doctor.mcpServers', { count: servers.length, names: servers.join(', ') }));
  for (const { name, status, error } of mcpStatus) {
    header.push(t('index.doctor.mcpServerLine', { name, status, detail: error ? ` (${error})` : '' }));
  }

  const variables = runtimeVariables(config);
  if (variables.length > 0) {
    // Environment values are strings, so a configured 1 is compared as "1". With A=1 and B=x
    // configured and only A set that way in the process, the line reports 1 applied of 2.
    const applied = variables.filter(([key, value]) => process.env[key] === String(value)).length;
    const keys = variables.map(([key]) => key).join(', ');
    header.push(t('index.doctor.runtimeEnv', { applied, total: variables.length, keys }));
  }

  const proxy = describeProxyEnv();
  if (proxy) header.push(t('index.doctor.proxyEnv', { proxy }));
  return header;
}

function findings(config: Config, t: Translate): string[] {
  const rejected = runtimeVariables(config).filter(([key]) => !isRuntimeEnvKeyAllowed(key));
  const dir = config.security.workspaceRoot;
  // The workspace is a finding both when nothing can be probed at the path and when something
  // other than a directory is there. A rejected variable still counts towards the total in the
  // header.
  return [
    ...validateConfig(config, t),
    ...(probe(dir)?.isDirectory() ? [] : [t('harness.workspaceNotDir', { dir })]),
    ...(config.security.approval === 'auto' ? [t('index.doctor.autoRisk')] : []),
    ...rejected.map(([key]) => t('runtime.envKeyRejected', { key })),
    ...proxyEnvIssues().map((issue) => describeRuntimeWarning(issue, t)),
  ];
}

// The sections are read with care, since the file under examination may have set them to null.
const runtimeVariables = (config: Config) => Object.entries(config.runtime?.env ?? {});
