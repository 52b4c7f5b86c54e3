/*
 * Tests the show from the file's XML to what is seen. Small helpers put timing XML together from
 * strings, `readTimeline` turns it into steps, and `looksAt` gives the looks that are compared at
 * chosen moments. Other tests take the course through the slides, formulas and transitions by
 * themselves.
 */
import { expect, test } from 'vitest';
import { NS } from '../../suite/package/namespaces.ts';
import type { PartPlace } from '../../suite/source/origins.ts';
import type { Deck, ShowSettings, Slide } from '../model/deck.ts';
import { Course } from './course.ts';
import { evaluate } from './formula.ts';
import { looksAt, type Place } from './look.ts';
import { readTimeline, type Timeline } from './timeline.ts';
import { readTransition, withTime } from './transition.ts';

/**
 * With easy numbers for the middle and size, expected places can be worked out by hand.
 */
const PLACE: Place = { x: 0.5, y: 0.5, w: 0.2, h: 0.1 };

const target = (id: number) => `<p:tgtEl><p:spTgt spid="${id}"/></p:tgtEl>`;
const behaviour = (id: number, node: string, attribute = '') =>
  `<p:cBhvr><p:cTn ${node}/>${target(id)}<p:attrNameLst><p:attrName>${attribute}</p:attrName></p:attrNameLst></p:cBhvr>`;
/**
 * Sets the visibility at once; 'hidden' as the value makes an exit out of the entrance.
 */
const visible = (id: number, value = 'visible') =>
  `<p:set>${behaviour(id, 'dur="1"', 'style.visibility')}<p:to><p:strVal val="${value}"/></p:to></p:set>`;
/**
 * A group whose children start when `conditions` are met, by default without delay.
 */
const par = (content: string, conditions = '<p:cond delay="0"/>', node = '') =>
  `<p:par><p:cTn ${node}><p:stCondLst>${conditions}</p:stCondLst><p:childTnLst>${content}</p:childTnLst></p:cTn></p:par>`;
const click = (...content: string[]) => par(content.join(''), '<p:cond delay="indefinite"/>');
/**
 * The second condition lets the step begin with what is around it instead of waiting for a click.
 */
const byItself = (...content: string[]) =>
  par(content.join(''), '<p:cond delay="indefinite"/><p:cond evt="onBegin" delay="0"/>');
const sequence = (steps: string, start = '') =>
  `<p:seq><p:cTn>${start}<p:childTnLst>${steps}</p:childTnLst></p:cTn></p:seq>`;
const timeline = (...sequences: string[]): Timeline =>
  readTimeline({
    xml: `<p:timing xmlns:p="${NS.p}"><p:tnLst>${par(sequences.join(''))}</p:tnLst></p:timing>`,
  });

/** How the first animated object looks some time into a step, after all steps before it. */
function look({ steps }: Timeline, step: number, elapsed: number) {
  // Earlier steps count as over, with Infinity as their time. Step -1 gives no runs, which shows
  // the state before anything has begun.
  const runs = steps.slice(0, step + 1).map((one, i) => ({ step: one, elapsed: i < step ? Infinity : elapsed }));
  return looksAt(steps, runs, () => PLACE)[0];
}

test('an object flies in by its formula, moves, turns, fades out and is gone', () => {
  // The flight starts at 1 + 0.1/2 = 1.05, just below the slide, and ends at the object's own 0.5.
  const flight = `<p:anim>${behaviour(2, 'dur="1000"', 'ppt_y')}<p:tavLst>
    <p:tav tm="0"><p:val><p:strVal val="1+#ppt_h/2"/></p:val></p:tav>
    <p:tav tm="100000"><p:val><p:strVal val="#ppt_y"/></p:val></p:tav></p:tavLst></p:anim>`;
  const motion = `<p:animMotion path="M 0 0 L 0.2 0 L 0.2 0.2 E">${behaviour(2, 'dur="1000"')}</p:animMotion>`;
  const spin = `<p:animRot by="21600000">${behaviour(2, 'dur="1000"', 'r')}</p:animRot>`;
  const fade = `<p:animEffect transition="out" filter="fade">${behaviour(2, 'dur="500"')}</p:animEffect>`;
  // The object is hidden at 499 for a duration of 1, so the exit ends together with the fade at
  // 500.
  const gone = par(visible(2, 'hidden'), '<p:cond delay="499"/>');
  const shown = timeline(
    sequence(click(visible(2) + flight) + click(motion + par(spin, '<p:cond delay="1000"/>')) + click(fade + gone)),
  );

  // The second step lasts 2000 because the spin waits 1000 and then takes another 1000.
  expect(shown.steps.map(({ length }) => length)).toEqual([1000, 2000, 500]);
  expect(look(shown, -1, 0)).toMatchObject({ isVisible: false });
  expect(look(shown, 0, 0)).toMatchObject({ isVisible: true, y: 1.05 });
  expect(look(shown, 0, 500)?.y).toBeCloseTo(0.775);
  // Half of a path 0.4 long is its corner, 0.2 to the right of where the object stands.
  expect(look(shown, 1, 500)).toMatchObject({ x: 0.7, y: 0.5, turn: 0 });
  // The finished move holds its end while the spin, a quarter done, has turned 90 of 360 degrees.
  expect(look(shown, 1, 1250)).toMatchObject({ x: 0.7, y: 0.7, turn: 90 });
  expect(look(shown, 2, 250)).toMatchObject({ isVisible: true, reveal: { filter: 'fade', share: 0.5 } });
  expect(look(shown, 2, Infinity)).toMatchObject({ isVisible: false });
});

test('effects repeat, turn back and pass, and unknown ones leave their end', () => {
  // Two rounds of 500 there and 500 back make 2000. The width doubles from 0.2 to 0.4 and ends at
  // 0.2 again.
  const grow = `<p:animScale><p:cBhvr><p:cTn dur="500" autoRev="1" repeatCount="2000"/>${target(2)}</p:cBhvr><p:by x="200000" y="100000"/></p:animScale>`;
  const pulse = timeline(sequence(click(grow)));
  expect(pulse.steps[0]?.length).toBe(2000);
  expect([250, 500, 750, 1000, 1500, Infinity].map((time) => look(pulse, 0, time)?.w.toFixed(2))).toEqual([
    '0.30',
    '0.40',
    '0.30',
    '0.20',
    '0.40',
    '0.20',
  ]);
  const strange = `<p:animEffect transition="in" filter="unheardOf(x)">${behaviour(2, 'dur="500"')}</p:animEffect>`;
  // Neither the unknown filter nor the unknown element may keep the object from appearing.
  const unknown = timeline(sequence(click(visible(2) + strange + '<p:unheardOf/>')));
  expect(look(unknown, -1, 0)?.isVisible).toBe(false);
  expect(look(unknown, 0, 500)).toMatchObject({ isVisible: true });
  expect(look(unknown, 0, 500)?.reveal).toBeUndefined();
});

test('steps wait for a click, for the one before, or for a click on an object', () => {
  // Placed on the sequence itself, this makes its steps wait for a click on object 7, so they are
  // found under '7' and not among the main steps.
  const onClick = `<p:stCondLst><p:cond evt="onClick">${target(7)}</p:cond></p:stCondLst>`;
  const { steps, triggered } = timeline(
    sequence(byItself(visible(2)) + click(visible(3))),
    sequence(par(visible(4)), onClick),
  );
  expect(steps.map(({ isAutomatic }) => isAutomatic)).toEqual([true, false]);
  expect(triggered.get('7')?.[0]?.effects[0]?.target).toEqual({ id: '4' });
});

test('an effect goes through the letters of a text one by one, and sounds once', () => {
  const clap = `<p:subTnLst><p:audio><p:cMediaNode><p:cTn/><p:tgtEl><p:sndTgt r:embed="rId2"/></p:tgtEl></p:cMediaNode></p:audio></p:subTnLst>`;
  const fade = `<p:animEffect filter="fade">${behaviour(2, 'dur="500"')}</p:animEffect>`;
  // Each letter follows after 10% of the effect's 500, so three letters start at 0, 50 and 100,
  // and the last is done at 600.
  const letters = `<p:par><p:cTn><p:iterate type="lt"><p:tmPct val="10000"/></p:iterate><p:childTnLst>${visible(2)}${fade}</p:childTnLst>${clap}</p:cTn></p:par>`;
  const xml = `<p:timing xmlns:p="${NS.p}" xmlns:r="${NS.rel}"><p:tnLst>${par(sequence(click(letters)))}</p:tnLst></p:timing>`;
  // The number of letters isn't in the timing XML, so `piecesIn` supplies it.
  const [step] = readTimeline({ xml }, { piecesIn: () => 3 }).steps;
  expect(step?.length).toBe(600);
  expect(step?.effects.filter(({ change }) => change.t === 'sound')).toMatchObject([{ start: 0 }]);
  const fades = step?.effects.filter(({ change, target: { piece } }) => change.t === 'reveal' && piece);
  expect(fades?.map(({ start, target: { piece } }) => [start, piece?.at])).toEqual([
    [0, 0],
    [50, 1],
    [100, 2],
  ]);
});

test('a show goes through what its file chooses, and comes back from a detour', () => {
  const slide = (name: string, hidden?: true): Slide => ({
    key: name,
    layout: '',
    content: () => ({ objects: [], ...(hidden && { hidden }) }),
    notes: () => null,
    source: { part: name } as PartPlace,
  });
  const slides = [slide('a'), slide('b'), slide('c', true), slide('d'), slide('e')];
  // No slide has the part 'gone', so the custom show is just e and a, in its own order and not the
  // deck's.
  const customShows = new Map([['7', ['e', 'a', 'gone']]]);
  const deckWith = (own: Partial<ShowSettings>) => {
    const settings = { customShows, loops: false, byTime: true, isAnimated: true, isNarrated: true, ...own };
    return { slides, show: () => settings } as unknown as Deck;
  };
  const rest = (course: Course) => {
    const keys: string[] = [];
    for (let next = course.next(); next; next = course.next()) keys.push(next.key);
    return keys;
  };
  // The range takes b, c and d, of which c is hidden.
  const course = new Course(deckWith({ range: [2, 4] }));
  expect([course.start?.key, ...rest(course)]).toEqual(['b', 'd']);
  // The hidden c isn't on the path and gets the place 0.5 between b and d, so going back leads to
  // b.
  course.enter(slides[2]!);
  expect(course.previous()?.key).toBe('b');
  expect(course.turnTo('7', slides[1])?.key).toBe('e');
  // The custom show ends after a, `back` returns to b, and the old path goes on with d.
  expect([...rest(course), course.back()?.key, ...rest(course)]).toEqual(['a', 'b', 'd']);
  expect(new Course(deckWith({ custom: '7' })).start?.key).toBe('e');
  // The range holds just a and b, so starting from d sets it aside and all visible slides count.
  expect(rest(new Course(deckWith({ range: [1, 2] }), slides[3]))).toEqual(['e']);
});

// In the third formula, `$` at 0.5 gives cos(-pi) = -1, so 0.5 + (-1 * -0.5) * 0.5 = 0.75.
test.each([
  ['1+2*3^2', 19],
  ['-#ppt_w/2', -0.1],
  ['#ppt_x+(cos(-2*pi*(1-$))*-#ppt_x)*(1-$)', 0.75],
  ['max(1, min(3, 2))', 2],
])('the formula %s', (text, value) => {
  expect(evaluate(text, { '#ppt_w': 0.2, '#ppt_x': 0.5, $: 0.5, pi: Math.PI })).toBeCloseTo(value);
});

const old = `<p:transition spd="slow" advTm="9"><p:wipe dir="d"/></p:transition>`;
const newer = `<mc:Choice Requires="p14"><p:transition spd="slow" p14:dur="1600"><p14:prism/></p:transition></mc:Choice>`;
/**
 * Two forms of one transition: a choice that requires p14, and a fallback with the wipe.
 */
const both = `<mc:AlternateContent xmlns:mc="${NS.mc}" xmlns:p="${NS.p}" xmlns:p14="urn:p14">${newer}<mc:Fallback>${old}</mc:Fallback></mc:AlternateContent>`;

test('of two transitions the known one plays, and both keep a rehearsed time', () => {
  // Kind and way come from the fallback, while 1600 is written in the choice.
  expect(readTransition({ xml: both })).toMatchObject({ kind: 'wipe', way: 'd', length: 1600, after: 9 });
  expect(withTime({ xml: both }, 250)?.xml.match(/advTm="\d+"/g)).toEqual(['advTm="250"', 'advTm="250"']);
  const sound = `<p:transition xmlns:p="${NS.p}" xmlns:r="${NS.rel}"><p:fade/><p:sndAc><p:stSnd loop="1"><p:snd r:embed="rId3"/></p:stSnd></p:sndAc></p:transition>`;
  expect(readTransition({ xml: sound })).toMatchObject({ kind: 'fade', sound: { id: 'rId3', loops: true } });
  // Null takes the rehearsed time out and leaves the rest of the text as it was.
  expect(withTime({ xml: both }, null)?.xml).toBe(both.replace(' advTm="9"', ''));
  // Without a transition, one is made that carries the time but no kind, and a click still moves
  // the show on.
  expect(readTransition(withTime(undefined, 250))).toMatchObject({ after: 250, waitsForClick: true });
  expect(readTransition(withTime(undefined, 250))?.kind).toBeUndefined();
});
