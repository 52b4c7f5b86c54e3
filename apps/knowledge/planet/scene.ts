/*
 * Mounts the nebula on a canvas and keeps it drawn. Scores, places and colours are worked out from
 * the graph first; from them come the stars, clouds and lines, and then the camera and the pointer
 * are attached. Later `applyStyle` calls only repaint: they replace `selected` and `active`, which
 * the pointer, the labels and the frame loop read. Each frame that is due moves the camera, fits
 * the canvas, animates, reports the labels and draws, with bloom in a dark theme only.
 */
import type { TermCount } from '../../../src/common/knowledge/records.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { addPlanetBackdrop } from './backdrop.ts';
import { addClouds } from './clouds.ts';
import { type Colour, colourOf, planetGroupColorMap, readPlanetTheme } from './colours.ts';
import { planetFacetRows, planetNodeMatchesStyle, type PlanetStyle } from './filters.ts';
import { type PlanetLabel, planetLabels } from './labels.ts';
import { arrange, type PlanetLayout, planetNebulaShells, type Point } from './layouts.ts';
import { addLines, drawnEdges, type Ends } from './lines.ts';
import { edgeKey, nodeKey, type PlanetGraph, planetScoreMap, samplePlanetEdges } from './model.ts';
import { listenToPointer, type PlanetActions, projector } from './pointer.ts';
import { prefersCalm, type Stage } from './stage.ts';
import { addStars } from './stars.ts';
import { createView } from './view.ts';

const BLOOM = { strength: 0.7, radius: 0.45, threshold: 0.3, besideHighlight: 0.35 };

export interface PlanetSceneOptions {
  layout: PlanetLayout;
  /** The colours of the groups. */
  palette: readonly string[];
  /** The words of the base, for telling what matters. */
  terms: readonly TermCount[];
  style: PlanetStyle;
  dropHint: string;
  nameOfGroup(group: string): string;
  actions: PlanetActions;
  onLabels(labels: PlanetLabel[]): void;
}

export interface PlanetScene {
  /** Paints another selection, highlight or search, and builds nothing anew. */
  applyStyle(style: PlanetStyle): void;
  dispose(): void;
}

/** Draws the graph on a canvas. It fails where the machine has no 3D. */
export async function mountPlanetThree(
  os: Pick<Os, 'three'>,
  canvas: HTMLCanvasElement,
  graph: PlanetGraph,
  options: PlanetSceneOptions,
): Promise<PlanetScene> {
  const { layout, nameOfGroup, dropHint, actions, onLabels } = options;
  const colours = readPlanetTheme(canvas);
  const { dark, bg, accent } = colours;
  // The stage wants its callback before there is anything to draw, so this starts empty and is
  // replaced further down. `onFrame` reads the variable anew each time and thus finds the later
  // function.
  let frame = (_time: number) => {};
  const stage = await os.three(canvas, {
    env: false,
    render: false,
    alpha: !dark,
    fov: 40,
    near: 0.12,
    far: 80,
    z: 2.85,
    onFrame: (_delta, elapsed) => frame(elapsed),
  });
  const { THREE, scene, camera, renderer } = stage;
  renderer.toneMapping = THREE.ACESFilmicToneMapping;
  renderer.toneMappingExposure = dark ? 1.05 : 1;
  if (dark) {
    const ground = new THREE.Color().setRGB(...bg);
    scene.background = ground;
    scene.fog = new THREE.FogExp2(ground, 0.0045);
  }

  const groupColours = planetGroupColorMap(planetFacetRows(graph).groups, options.palette);
  const colorOfGroup = (group: string) => groupColours.get(group) ?? '';
  const colourOfGroup = (group: string): Colour => colourOf(colorOfGroup(group));
  const scores = planetScoreMap(graph, options.terms);
  // Taken from all edges and not from the sample below, so a star counts as linked even if its
  // line is not drawn.
  const linked = new Set(graph.edges.flatMap(({ from, to }) => [from, to]));
  const arrangement = arrange(layout, graph, scores);
  const { positions } = arrangement;
  // The lines and the pointer get this same list, so the pointer finds no edge outside it.
  const edges = drawnEdges(samplePlanetEdges(graph, scores), positions, layout);

  const backdrop = addPlanetBackdrop(stage, colours, options.palette.map(colourOf));
  // A node that the arrangement gave no place gets no star.
  const placed = graph.nodes.flatMap((node) => {
    const key = nodeKey(node);
    const position = positions.get(key);
    return position ? [{ key, node, position, colour: colourOfGroup(position.group) }] : [];
  });
  const { stars, hubs, points, paint, twinkle } = addStars(stage, placed, scores, colours);
  const shells = layout === 'shell' || layout === 'galaxy' ? planetNebulaShells(positions) : [];
  const { clouds, drift } = addClouds(stage, shells, colourOfGroup, dark);
  const lines = addLines(stage, { edges, arrangement, colourOfGroup, layout, dark, accent });
  const view = createView(stage, layout);
  const bloom = dark ? addBloom(stage) : null;
  const project = projector(stage);

  let selected = '';
  // `applyStyle` replaces the whole set, so others must ask through `isActive` and not keep the
  // set itself.
  let active: ReadonlySet<string> = new Set();
  const isActive = (key: string) => active.has(key);
  const positionOf = (key: string) => positions.get(key);
  const pointer = listenToPointer({
    stage,
    view,
    stars,
    points,
    edges,
    positionOf,
    isActive,
    nameOfGroup,
    dropHint,
    actions,
  });

  function applyStyle(style: PlanetStyle): void {
    const { highlight } = style;
    selected = style.selected;
    active = new Set(stars.filter(({ node }) => planetNodeMatchesStyle(node, style, linked)).map(({ key }) => key));
    // How far each star steps back: 0.8 outside a highlight, 0 when it matches the style, 0.25
    // when highlighted without matching, and 0.75 when there is no highlight and it does not
    // match. `active` must be set before this runs.
    paint(
      ({ key }) => (highlight && !highlight.has(key) ? 0.8 : active.has(key) ? 0 : highlight ? 0.25 : 0.75),
      selected,
    );
    // Without a highlight this stays empty and every cloud keeps its full presence.
    const shown = highlight && new Set([...highlight].flatMap((key) => positions.get(key)?.group ?? []));
    for (const cloud of clouds) cloud.presence = !shown || shown.has(cloud.shell.group) ? 1 : 0.15;
    // With reduced motion the frame loop never calls this, so the new presence has to be passed on
    // here.
    drift();

    const endsOf = ([from, to]: readonly [string, string]): Ends[] => {
      const [a, b] = [positions.get(from), positions.get(to)];
      return a && b ? [[a, b]] : [];
    };
    // A highlight may hold edge keys as well as node keys. An edge lights up by its own key or
    // when both its ends are in it, even if it is not among the drawn `edges`.
    const isLit = (edge: (typeof graph.edges)[number]) =>
      highlight?.has(edgeKey(edge)) || (highlight?.has(edge.from) && highlight.has(edge.to));
    const lit = graph.edges.filter(isLit).map(({ from, to }) => [from, to] as const);
    lines.highlight(highlight && [...lit, ...style.links].flatMap(endsOf));
    bloom?.setStrength(highlight ? BLOOM.besideHighlight : BLOOM.strength);

    // Keys without a place drop out. `flyTo` does nothing when `selected` is empty, so a highlight
    // alone does not move the camera.
    const goal: Point[] = [...(highlight ?? [selected])].flatMap((key) => positions.get(key) ?? []);
    view.flyTo(selected, goal);
  }

  let size = '';
  function fit(): void {
    const { clientWidth: width, clientHeight: height } = canvas;
    // Runs on each drawn frame, so it leaves early unless the size has changed. A hidden canvas
    // measures 0 and would spoil the camera's aspect.
    if (size === `${width}x${height}` || !width || !height) return;
    size = `${width}x${height}`;
    view.frame(width, height);
    lines.resize(width, height);
    bloom?.resize(width, height);
  }

  const isCalm = prefersCalm();
  const showLabels = () =>
    onLabels(planetLabels({ clouds, stars, hubs, selected, isActive, project, colorOfGroup, nameOfGroup }));
  const pace = createPace();
  frame = (time) => {
    if (!pace.isDue()) return;
    view.move(pointer.isBusy() || selected !== '');
    fit();
    if (!isCalm) {
      backdrop.tick(time);
      twinkle(time);
      drift(time);
    }
    showLabels();
    // `slowFrames` never goes down, so once bloom is dropped for slowness it stays off for this
    // scene.
    if (bloom && !pace.isSlow()) bloom.render();
    else renderer.render(scene, camera);
  };

  // The camera must have its place and aspect before `applyStyle`, whose flight starts from them.
  fit();
  applyStyle(options.style);
  showLabels();

  let isGone = false;
  return {
    applyStyle,
    dispose(): void {
      if (isGone) return;
      isGone = true;
      // A frame that still arrives after this must not touch what is released below.
      frame = () => {};
      pointer.dispose();
      onLabels([]);
      actions.onHover(null);
      lines.dispose();
      bloom?.dispose();
      view.dispose();
      stage.dispose();
      // Browsers allow few of them at a time, and give them back late.
      renderer.forceContextLoss();
    },
  };
}

const SLOW_MS = 120;
/** A single one may have compiled its shaders. */
const SLOW_FRAMES = 3;
const LONGEST_REST_MS = 1000;

/** Without a graphics card a frame can take a second, so the desktop gets as long to itself before the next one. */
function createPace() {
  let [drawnAt, restsUntil] = [0, 0];
  let isMeasured = true;
  let slowFrames = 0;
  return {
    isSlow: () => slowFrames >= SLOW_FRAMES,
    isDue(): boolean {
      const now = performance.now();
      // The time from the start of the last drawn frame to the next call. With 400 ms it counts as
      // slow and drawing rests for another 400 ms; after 3000 ms the rest is cut to 1000.
      const took = isMeasured ? 0 : now - drawnAt;
      // Each frame is measured once. Otherwise the calls during a rest would count as slow frames
      // too and prolong it.
      isMeasured = true;
      if (took > SLOW_MS) {
        slowFrames += 1;
        restsUntil = now + Math.min(took, LONGEST_REST_MS);
      }
      if (now < restsUntil) return false;
      drawnAt = now;
      isMeasured = false;
      return true;
    },
  };
}

/** Light that spills over from bright stars. */
function addBloom({ THREE, renderer, scene, camera }: Stage) {
  const composer = new THREE.EffectComposer(renderer);
  const { strength, radius, threshold } = BLOOM;
  // The size is a placeholder, as `fit` sets the real one through `resize`.
  const bloom = new THREE.UnrealBloomPass(new THREE.Vector2(1, 1), strength, radius, threshold);
  // The order matters: the scene is drawn, the glow is laid over it, and tone mapping and colour
  // conversion come last.
  const passes = [new THREE.RenderPass(scene, camera), bloom, new THREE.OutputPass()];
  for (const pass of passes) composer.addPass(pass);
  return {
    render: () => composer.render(),
    resize: (width: number, height: number) => composer.setSize(width, height),
    setStrength: (value: number) => void (bloom.strength = value),
    dispose(): void {
      // The composer's own `dispose` does not release the passes added to it.
      for (const pass of passes) pass.dispose();
      composer.dispose();
    },
  };
}
