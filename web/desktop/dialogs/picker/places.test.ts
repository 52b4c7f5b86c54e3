// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { crumbsOf } from './places.ts';

// "/home/adam" begins with "/home/ada" without lying below it, so its trail must start at the
// computer. In the last row five segments leave two hidden, and "…" leads to the deeper one, a/b.
test.each([
  ['.', 'Workspace=.'],
  ['.git/hooks', 'Workspace=. .git=.git hooks=.git/hooks'],
  ['~/.ostrel/data', 'Data Home=~/.ostrel data=~/.ostrel/data'],
  ['/home/ada/a', 'Home=/home/ada a=/home/ada/a'],
  ['/home/adam', 'Computer=@computer home=/home adam=/home/adam'],
  ['C:\\Temp', 'Computer=@computer C:=C:/ Temp=C:/Temp'],
  ['@computer', 'Computer=@computer'],
  ['a/b/c/d/e', 'Workspace=. …=a/b c=a/b/c d=a/b/c/d e=a/b/c/d/e'],
])('the way to %s is %s', (cwd, trail) => {
  expect(
    crumbsOf(cwd, '/home/ada')
      .map(({ label, path }) => `${label}=${path}`)
      .join(' '),
  ).toBe(trail);
});
