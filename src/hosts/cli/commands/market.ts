import type { CheckProblem } from '../../../common/app-check.ts';
import { errorMessage } from '../../../common/errors.ts';
import { asList, asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { describeProblem, problemsOf } from '../../../features/app-package/problem-text.ts';
import { createMarketClient, type MarketClient } from '../../../features/market/client.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { I18n, Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { print } from '../output.ts';
import type { Run } from '../run.ts';
import { plainText } from '../text/sanitize.ts';

interface Invocation {
  market: MarketClient;
  i18n: I18n;
  words: string[];
  publishProvider: string;
}

/** Gives the exit status. */
type Action = (invocation: Invocation) => Promise<number>;

const PROVIDER_PREFIX = '--provider=';

export function parseMarketArgv(argv: readonly string[]): { words: string[]; publishProvider: string } {
  const words: string[] = [];
  let publishProvider = '';
  const rest = argv.values();
  for (const word of rest) {
    if (word === '--provider' || word === '-p') publishProvider = rest.next().value ?? '';
    else if (word.startsWith(PROVIDER_PREFIX)) publishProvider = word.slice(PROVIDER_PREFIX.length);
    else words.push(word);
  }
  return { words, publishProvider };
}

/** Anybody can publish, so nothing that the market says may steer the terminal. */
const shown = (value: unknown) => plainText(asText(value));

const itemsOf = (answer: JsonObject) => asList(answer.items ?? answer.apps).map(asRecord);

function refuse(headline: string, t: Translate, problems: readonly CheckProblem[] = []): number {
  print(headline, ...problems.map((problem) => `  - ${shown(describeProblem(problem, t))}`));
  return 1;
}

const search: Action = async ({ market, i18n: { t, language }, words, publishProvider }) => {
  const items = itemsOf(await market.search({ q: words.join(' '), publishProvider }));
  if (items.length === 0) print(t('market.cli.empty'));
  for (const { id, latestVersion, nameZh, nameEn, summary } of items) {
    const name = (language === 'zh-CN' ? nameZh || nameEn : nameEn || nameZh) || id;
    print(`  ${c.bold(shown(id))}  v${shown(latestVersion) || '-'}  ${shown(name)}`, `      ${c.gray(shown(summary))}`);
  }
  return 0;
};

const install: Action = async ({ market, i18n: { t }, words: [word = ''] }) => {
  const [id, wanted] = word.split('@');
  if (id) {
    const { version, dir } = await market.install(id, wanted || 'latest');
    print(c.green(t('market.cli.installed', { id, version: shown(version), dir })));
  } else print(c.red(t('market.cli.installUsage')));
  return 0;
};

const publish: Action = async ({ market, i18n: { t }, words: [target = process.cwd()], publishProvider }) => {
  const { meta, check, preflight, mode } = await market.preflight(target, {}, publishProvider);
  if (!check.ok) return refuse(c.yellow(t('market.cli.checkFailed')), t, check.problems);
  if (preflight.conflict) {
    return refuse(c.yellow(t('market.cli.conflict', { id: meta.id, s: shown(asRecord(preflight.suggestions).id) })), t);
  }
  if (mode === 'upgrade' && preflight.versionOk === false) {
    return refuse(c.yellow(t('market.cli.versionMust', { v: shown(preflight.latestVersion) })), t);
  }
  const { id, version } = (await market.submit(target, { publishProvider })).meta;
  print(c.green(t('market.cli.submitted', { id, version })));
  return 0;
};

const list: Action = async ({ market, i18n: { t }, publishProvider }) => {
  const items = itemsOf(await market.mine(publishProvider));
  if (items.length === 0) print(t('market.cli.mineEmpty'));
  for (const { id, latestVersion, versions } of items) {
    const history = asList(versions)
      .map(asRecord)
      .map(({ version, status }) => `${shown(version)}:${shown(status)}`);
    print(`  ${c.bold(shown(id))}  ${latestVersion ? `v${shown(latestVersion)}` : '-'}  ${c.gray(history.join(', '))}`);
  }
  return 0;
};

const ACTIONS = new Map(Object.entries({ search, install, publish, list, mine: list }));

/** `ostrel market`. Gives the exit status. */
export async function runMarket({ config, paths, logger, i18n }: Run, argv: readonly string[]): Promise<number> {
  const { t } = i18n;
  const { words, publishProvider } = parseMarketArgv(argv);
  const action = ACTIONS.get(words.shift() ?? '');
  if (!action) {
    const help = (['Search', 'Install', 'Publish', 'List'] as const).map((name) => `  ${t(`market.cli.help${name}`)}`);
    print(t('market.cli.usage'), '', ...help);
    return 0;
  }
  const market = createMarketClient({ getConfig: () => config, getI18n: () => i18n, paths, logger });
  try {
    return await action({ market, i18n, words, publishProvider });
  } catch (error) {
    return refuse(c.red(shown(errorMessage(error))), t, problemsOf(error));
  }
}
