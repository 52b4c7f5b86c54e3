// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { customWallpaperCss, hexLuminance, wallpaperLuminance, wallpaperThemeHue } from './colours.ts';

// Black and white average to 0.5; 'red' is no hex colour and drops out of both the CSS and the
// mean. The quote becomes %22 so that it does not end the CSS string.
test.each([
  ['color: #abcd', '#abcd', hexLuminance('#aabbcc')],
  ['gradient:#000000,red,#ffffff,45deg', 'linear-gradient(45deg, #000000, #ffffff)', expect.closeTo(0.5)],
  ['gradient:#123456', '', null],
  ['color:red; display: none', '', null],
  ['image:https://x.test/a").png', 'url("https://x.test/a%22).png") center / cover no-repeat fixed, var(--bg-0)', null],
  ['aurora', '', null],
])('the wallpaper %s', (descriptor, css, brightness) => {
  expect(customWallpaperCss(descriptor)).toBe(css);
  expect(wallpaperLuminance(descriptor)).toEqual(brightness);
});

// For #6e8bff blue leads: (110 - 139) / 145 + 4 = 3.8 sectors, or 228 degrees, less 180 is 48.
test.each([
  ['#ff0000', -180],
  ['#00ffff', 0],
  ['#6e8bff', 48],
  ['#ff0080', 150],
  ['#808080', 0],
  ['#f00', 0],
])('the accent %s turns the wallpaper by %d degrees', (accent, hue) => {
  expect(wallpaperThemeHue(accent)).toBe(hue);
});
