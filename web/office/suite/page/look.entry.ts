import { settingsOf } from './head.ts';
import { isRibbonLook } from './looks.ts';

// Runs before the style sheets, so that the first frame has the right colours and layout. Whether the look exists is
// checked later: an address may name one that only this page knows.
const asked = new URLSearchParams(location.search).get('look');
const look = asked ?? settingsOf(window).get('mellori.look', 'classic');
const root = document.documentElement;
root.dataset.look = look;
root.dataset.layout = isRibbonLook(look) ? 'ribbon' : 'bars';
