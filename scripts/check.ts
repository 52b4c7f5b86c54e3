// Runs every static check side by side, and prints the output of those that fail.
import { exec } from 'node:child_process';

const CHECKS = [
  'types:node',
  'types:common',
  'types:e2e',
  'types:web',
  'types:web-strict',
  'lint',
  'format:check',
  'arrows',
  'unused',
];

function run(script: string): Promise<void> {
  return new Promise((resolve) => {
    exec(`npm run --silent ${script}`, { maxBuffer: Infinity }, (error, stdout, stderr) => {
      console.log(error ? `✗ ${script}\n${stdout}${stderr}` : `✓ ${script}`);
      if (error) process.exitCode = 1;
      resolve();
    });
  });
}

await Promise.all(CHECKS.map(run));
