/*
 * Builds a table of SVG marks by brand name, once, when the module loads. The `?raw` imports
 * supply each file as text, which passes through `drawingOf` and then one of three helpers:
 * `-color` files keep their own colours, others are filled with one given colour or set in white
 * on a tile. On the tile, a drawing of 24 units shrinks to 15.6, and the offset of 4.2 on each
 * side centres it. Marks without an import are drawn here in the same 24 by 24 space, and every
 * entry ends in `mark`.
 */
import anthropic from '@lobehub/icons-static-svg/icons/anthropic.svg?raw';
import baichuan from '@lobehub/icons-static-svg/icons/baichuan.svg?raw';
import bedrock from '@lobehub/icons-static-svg/icons/bedrock.svg?raw';
import cohere from '@lobehub/icons-static-svg/icons/cohere-color.svg?raw';
import deepseek from '@lobehub/icons-static-svg/icons/deepseek.svg?raw';
import doubao from '@lobehub/icons-static-svg/icons/doubao-color.svg?raw';
import fireworks from '@lobehub/icons-static-svg/icons/fireworks.svg?raw';
import flux from '@lobehub/icons-static-svg/icons/flux.svg?raw';
import gemini from '@lobehub/icons-static-svg/icons/gemini.svg?raw';
import hunyuan from '@lobehub/icons-static-svg/icons/hunyuan-color.svg?raw';
import kimi from '@lobehub/icons-static-svg/icons/kimi.svg?raw';
import meta from '@lobehub/icons-static-svg/icons/meta.svg?raw';
import microsoft from '@lobehub/icons-static-svg/icons/microsoft-color.svg?raw';
import minimax from '@lobehub/icons-static-svg/icons/minimax.svg?raw';
import mistral from '@lobehub/icons-static-svg/icons/mistral-color.svg?raw';
import nvidia from '@lobehub/icons-static-svg/icons/nvidia.svg?raw';
import ollama from '@lobehub/icons-static-svg/icons/ollama.svg?raw';
import openai from '@lobehub/icons-static-svg/icons/openai.svg?raw';
import openrouter from '@lobehub/icons-static-svg/icons/openrouter.svg?raw';
import perplexity from '@lobehub/icons-static-svg/icons/perplexity.svg?raw';
import qwen from '@lobehub/icons-static-svg/icons/qwen.svg?raw';
import stepfun from '@lobehub/icons-static-svg/icons/stepfun.svg?raw';
import together from '@lobehub/icons-static-svg/icons/together-color.svg?raw';
import wenxin from '@lobehub/icons-static-svg/icons/wenxin.svg?raw';
import xai from '@lobehub/icons-static-svg/icons/xai.svg?raw';
import yi from '@lobehub/icons-static-svg/icons/yi.svg?raw';
import zai from '@lobehub/icons-static-svg/icons/zai.svg?raw';
import telegram from 'simple-icons/icons/telegram.svg?raw';
import wechat from 'simple-icons/icons/wechat.svg?raw';
import { drawingOf, mark } from './svg.ts';

// No mark uses a gradient: its id would repeat in the page, and break when the first copy is hidden.

const coloured = (file: string) => mark(drawingOf(file));

/**
 * The fill and its rule sit on a group, so shapes get them by inheritance, and a shape with a
 * `fill` of its own would keep that one. With `evenodd`, an area inside two outlines stays open
 * whichever way the paths run, which keeps the holes in letters and rings.
 */
const filled = (file: string, colour: string) => mark(`<g fill="${colour}" fill-rule="evenodd">${drawingOf(file)}</g>`);

/** A brand whose colour is black would vanish in the dark theme, so it sits white on a tile. */
const onTile = (file: string, colour = '#16181d') =>
  mark(
    `<rect x=".5" y=".5" width="23" height="23" rx="5.5" fill="${colour}" stroke="#ffffff33"/>` +
      `<g fill="#fff" fill-rule="evenodd" transform="translate(4.2 4.2) scale(.65)">${drawingOf(file)}</g>`,
  );

/**
 * The ring is three quarters of a circle of radius 5.5 about (11.2, 12.8), running from its top
 * round the left side to its right. The open quarter at the upper right makes room for the
 * four-pointed star, which reaches 3.6 units from (16.5, 7.5), so move the two together. Both take
 * the same ink, and the inverted mark needs only other arguments.
 */
const productMark = (tile: string, ink: string) =>
  mark(
    `<rect width="24" height="24" rx="5.6" fill="${tile}"/>` +
      `<path d="M11.2 7.3a5.5 5.5 0 1 0 5.5 5.5" fill="none" stroke="${ink}" stroke-width="2.5" stroke-linecap="round"/>` +
      `<path d="M16.5 3.9q.55 3.05 3.6 3.6-3.05.55-3.6 3.6-.55-3.05-3.6-3.6 3.05-.55 3.6-3.6z" fill="${ink}"/>`,
  );

/**
 * One arm is a bar and a dot, both made by the stroke alone. `h0` is a line without length, which
 * shows as a dot 4.6 wide only because of the round caps; with butt caps it would vanish. The caps
 * also lengthen the bar by 2.3 at each end, so it spans 1 to 11.2. Turned about the centre in
 * steps of 90 degrees, four arms make the whole mark, with 1.6 units between neighbouring bars:
 * 11.2 to 12.8.
 */
const slackArm = (colour: string, turn: number) =>
  `<path d="M3.3 8.9h5.6M8.9 3.3h0" stroke="${colour}" stroke-width="4.6" stroke-linecap="round" transform="rotate(${turn} 12 12)"/>`;

/** The marks of the product, of model vendors and of messaging platforms. */
export const BRAND_MARKS = {
  ostrel: productMark('#12a58c', '#fff'),
  ostrelInvert: productMark('#fff', '#0a8068'),
  kessam: mark(
    '<rect width="24" height="24" rx="5.6" fill="#4c63e6"/>' +
      '<path d="M8.3 6.5v11M16 6.5 10.8 12l5.2 5.5" fill="none" stroke="#fff" stroke-width="2.4" stroke-linecap="round" stroke-linejoin="round"/>',
  ),

  anthropic: onTile(anthropic, '#d97757'),
  baichuan: filled(baichuan, '#ff6933'),
  bedrock: filled(bedrock, '#5b7bf7'),
  cohere: coloured(cohere),
  deepseek: filled(deepseek, '#4d6bfe'),
  doubao: coloured(doubao),
  fireworks: filled(fireworks, '#7a48f0'),
  flux: onTile(flux),
  gemini: filled(gemini, '#3186ff'),
  hunyuan: coloured(hunyuan),
  kimi: onTile(kimi),
  meta: filled(meta, '#0082fb'),
  microsoft: coloured(microsoft),
  minimax: filled(minimax, '#f23f5d'),
  mistral: coloured(mistral),
  nvidia: filled(nvidia, '#74b71b'),
  ollama: onTile(ollama),
  openai: onTile(openai),
  openrouter: filled(openrouter, '#6566f1'),
  perplexity: filled(perplexity, '#22b8cd'),
  qwen: filled(qwen, '#6f5cf0'),
  stepfun: filled(stepfun, '#1683ff'),
  together: coloured(together),
  wenxin: filled(wenxin, '#167adf'),
  xai: onTile(xai),
  yi: onTile(yi, '#003425'),
  zai: onTile(zai),

  feishu: mark(
    '<path d="M4.5 3.5h9.3c1.5 1.7 2.6 3.7 3.3 5.9l-4.6 3.9C10.6 9.4 8 6.2 4.5 3.5z" fill="#00d6b9"/>' +
      '<path d="M1 8.8c3.4 3.3 7 5.4 11 6.4l4.4-4.6c2-1.8 4.4-1.9 6.6-.9-1.6 1.9-2 3.9-3.5 6.1-4 5.7-12.3 6.1-18.5 2.4z" fill="#3370ff"/>',
  ),
  slack: mark(['#36c5f0', '#2eb67d', '#ecb22e', '#e01e5a'].map((c, i) => slackArm(c, i * 90)).join('')),
  telegram: filled(telegram, '#26a5e4'),
  wechat: filled(wechat, '#07c160'),
  wecom: mark(
    '<path d="M18.7 10.5C18.7 6.6 15 3.8 10.4 3.8S2 6.8 2 10.5c0 2 1 3.7 2.7 5l-.4 2.7 2.9-1.5c1.3.4 2.6.6 4 .5" fill="none" stroke="#0082ef" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"/>' +
      '<circle cx="18" cy="14.3" r="1.6" fill="#2dbc00"/><circle cx="21.3" cy="17.6" r="1.6" fill="#0082ef"/>' +
      '<circle cx="18" cy="20.9" r="1.6" fill="#fb6500"/><circle cx="14.7" cy="17.6" r="1.6" fill="#fc0"/>',
  ),
};
