/*
 * Gathers the security issues that must stop a start: values that break a rule, a bubblewrap
 * sandbox that is needed but does not work on this machine, and a pinned model that differs from
 * the default one. Without a `security` object there is nothing to check and the list is empty.
 */
import { APPROVAL_MODES, LINUX_SANDBOX_MODES } from '../../../../common/config.ts';
import { asRecord, asText, isPlainObject, isStringList } from '../../../../common/json.ts';
import { tEnglish, type Translate } from '../../i18n/i18n.ts';
import { bubblewrapUsable, linuxRequiresBwrap } from '../../sandbox-mode.ts';
import { fails, integerFrom, isBoolean, oneOf, type Rule, ruleIssues, valueAt } from './rules.ts';

const isSandboxMode = oneOf(...LINUX_SANDBOX_MODES);
const nameList = (name: string): Rule => [name, isStringList, 'nameListInvalid', `security.${name}`];

/**
 * Keys are relative to the `security` section, so the labels add the prefix for the message.
 */
const RULES: readonly Rule[] = [
  ['approval', oneOf(...APPROVAL_MODES), 'approvalInvalid'],
  ['confirmTimeoutSec', integerFrom(1, 3600), 'nameListInvalid', 'security.confirmTimeoutSec (1-3600)'],
  ...['allowlist', 'denylist', 'extraWritable', 'denyRead'].map(nameList),
  ['allowSendOutsideWorkspace', isBoolean, 'allowSendOutsideInvalid'],
  nameList('fetchAllowHosts'),
  ['sandbox', isSandboxMode, 'nameListInvalid', 'security.sandbox (container | bwrap)'],
];

/** Security settings that are written but invalid, or that cannot be honoured here. Nothing may start with one. */
export function securityStartupIssues(config: unknown, t: Translate = tEnglish): string[] {
  const { security } = asRecord(config);
  if (!isPlainObject(security)) return [];
  const { sandbox, modelPin } = security;
  const issues = ruleIssues(security, RULES, t);

  // The environment variable wins over the setting, and `container` is the last resort.
  const env = { OSTREL_SANDBOX: process.env.OSTREL_SANDBOX || asText(sandbox) || 'container' };
  // An invalid `sandbox` already has its issue from the rules, so it is not probed as well.
  if (!fails(sandbox, isSandboxMode) && linuxRequiresBwrap(process.platform, env)) {
    const probe = bubblewrapUsable();
    if (!probe.ok) issues.push(t('config.errors.bwrapUnusable', { reason: probe.reason }));
  }

  // The pin is trimmed but the model is not: ' m1 ' matches 'm1'. A blank pin counts as none.
  const pin = typeof modelPin === 'string' ? modelPin.trim() : '';
  const model = asText(valueAt(config, 'llm.defaultModel'));
  if (pin && pin !== model) issues.push(t('config.errors.modelPinMismatch', { pin, model }));
  return issues;
}
