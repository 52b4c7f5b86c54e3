const GIT_SETTINGS = [
  ['safe.bareRepository', 'explicit'],
  ['core.fsmonitor', 'false'],
  ['core.hooksPath', '/dev/null'],
  ['diff.submodule', 'short'],
] as const;

/**
 * What a command that runs unasked, because it only reads, gets on top of its environment: with it, git starts neither
 * a monitor nor a hook of the repository, and leaves the index as it is.
 */
export function readingEnv(host = process.env): Record<string, string> {
  const given = Number(host.GIT_CONFIG_COUNT) || 0;
  return Object.fromEntries([
    ['GIT_OPTIONAL_LOCKS', '0'],
    ['GIT_CONFIG_COUNT', `${given + GIT_SETTINGS.length}`],
    ...GIT_SETTINGS.flatMap(([name, value], at) => [
      [`GIT_CONFIG_KEY_${given + at}`, name],
      [`GIT_CONFIG_VALUE_${given + at}`, value],
    ]),
  ]);
}
