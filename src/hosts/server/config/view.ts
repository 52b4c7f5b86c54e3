import type { ServerNotice } from '../../../common/protocol/payloads/system.ts';
import { nowIso } from '../../../common/time.ts';
import { getKessamEnvStatus } from '../../../platform/foundation/config/environment.ts';
import { redactSecrets } from '../../../platform/foundation/config/redact.ts';
import { loadConfig } from '../../../platform/foundation/config/store.ts';
import { validateConfig } from '../../../platform/foundation/config/validation.ts';
import type { Core } from '../core.ts';

const ifSet = (variable: string) => (process.env[variable] ? variable : '');

/** The configuration as the settings screens see it: read afresh, with its references, and without its secrets. */
export function configView({ paths, settings, endpoint, desktopProfile }: Core) {
  const { raw, config, recovery } = loadConfig(paths.config);
  const shown = desktopProfile
    ? {
        ...raw,
        security: { ...raw.security, workspaceRoot: desktopProfile.workspaceRoot(config) },
        llm: desktopProfile.llmView(raw, config),
        web: { ...raw.web, port: endpoint.port },
      }
    : raw;
  return {
    config: redactSecrets(shown),
    ...(recovery && { recovery }),
    issues: validateConfig(desktopProfile?.overlay(config) ?? config, settings.t),
    kessamEnv: getKessamEnvStatus(),
    tokenAuth: true,
    webOverrides: {
      ...endpoint.overrides,
      hostVar: ifSet('OSTREL_WEB_HOST'),
      portVar: desktopProfile ? '' : ifSet('OSTREL_WEB_PORT'),
      tokenVar: ifSet('OSTREL_WEB_TOKEN'),
    },
  };
}

/** For whoever opens the desktop while the file is damaged, as nothing else there shows that a backup stands in for it. */
export function damagedConfigNotices({ paths, settings: { t } }: Core): ServerNotice[] {
  const title = t('config.damagedTitle');
  return loadConfig(paths.config).recovery
    ? [{ title, body: t('config.damagedBody'), type: 'warn', time: nowIso(), category: 'system' }]
    : [];
}
