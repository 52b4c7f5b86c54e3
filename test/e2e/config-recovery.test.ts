/*
 * Damages the configuration file on disk and runs `doctor` on it, to show that the last stored
 * value still applies and that the warning stops once the file parses again.
 */
import { writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { setConfigValue } from '../../src/platform/foundation/config/store.ts';
import { tempHome } from '../support/home.ts';
import { runProgram } from '../support/program.ts';

test('a start on a backup says so until the damaged file is made sound again', async () => {
  const home = tempHome({ ui: { language: 'en' } });
  setConfigValue(home.configFile, 'security.approval', 'deny');

  // The text breaks off inside an object, so it is no valid JSON.
  writeFileSync(home.configFile, '{ "llm": ');
  const recovered = await runProgram(home, ['doctor']);
  expect(recovered.stdout).toContain('deny');
  expect(recovered.stderr).toContain(`${home.configFile} is damaged or missing, so its latest backup is in use`);

  writeFileSync(home.configFile, '{}');
  expect((await runProgram(home, ['doctor'])).stderr).toBe('');
});
