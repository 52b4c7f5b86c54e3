import type { Config } from '../../../common/config.ts';
import { c } from '../../../platform/foundation/colors.ts';
import type { I18n } from '../../../platform/foundation/i18n/i18n.ts';
import type { Paths } from '../../../platform/foundation/paths.ts';
import { doctorReport } from '../../../runtime/doctor.ts';
import { describeUpdate } from '../../../runtime/update-check.ts';
import { print } from '../output.ts';

export function runDoctor(config: Config, paths: Paths, i18n: I18n): void {
  const { t } = i18n;
  const { header, issues } = doctorReport({ config, paths, i18n });
  const verdict = issues.length > 0 ? c.yellow(t('index.doctor.issues')) : c.green(t('index.doctor.ok'));
  print(c.bold(t('index.doctor.title')), ...header, '', verdict, ...issues.map((issue) => `  - ${issue}`));
}

export async function runUpdate({ t }: I18n): Promise<void> {
  print(await describeUpdate(t).catch(() => t('index.update')));
}
