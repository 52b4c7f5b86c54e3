/*
 * Holds the order of child elements, the number ranges for new identities and the writing of shape
 * adjustments, for code that has to produce XML a schema accepts. The orders are kept as compact
 * strings and are expanded once, when the module loads, into lists of places with prefixed names.
 * Readers get the tables through the frozen `schema` object. `presetAdjust` works on its own: it
 * merges a caller's values with the defaults of the preset and returns markup.
 */
import { KNOWN_NS, NS, TRANSITIONAL_ROOT } from './namespaces.ts';
import { PRESET_ADJUST } from './preset-adjust.ts';
import { esc } from './xml-tree.ts';

/** Constants of the standard's schemas, for putting XML where it fixes an order or a range. */

const NAMESPACES = Object.freeze({
  w: NS.w,
  w14: 'http://schemas.microsoft.com/office/word/2010/wordml',
  a: NS.a,
  wp: KNOWN_NS.wp,
  p: NS.p,
  s: NS.s,
});

/** Elements that no prefix above serves. */
const OTHER_NAMES: Record<string, string> = {
  'm:mathPr': `{${TRANSITIONAL_ROOT}officeDocument/2006/math}mathPr`,
  'sl:schemaLibrary': `{${TRANSITIONAL_ROOT}schemaLibrary/2006/main}schemaLibrary`,
};

/** The children of each type in their order. A "/" joins names that share a place; a name without prefix has its type's. */
const ORDERS = {
  'w:CT_RPr':
    'rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid ' +
    'vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs ' +
    'em lang eastAsianLayout specVanish oMath w14:glow w14:shadow w14:reflection w14:textOutline w14:textFill ' +
    'w14:scene3d w14:props3d w14:ligatures w14:numForm w14:numSpacing w14:stylisticSets w14:cntxtAlts rPrChange',
  'w:CT_PPr':
    'pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs ' +
    'suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd ' +
    'snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment ' +
    'textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange',
  'w:CT_SectPr':
    'headerReference/footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders lnNumType pgNumType ' +
    'cols formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid printerSettings sectPrChange',
  'w:CT_Settings':
    'writeProtection view zoom removePersonalInformation removeDateAndTime doNotDisplayPageBoundaries ' +
    'displayBackgroundShape printPostScriptOverText printFractionalCharacterWidth printFormsData ' +
    'embedTrueTypeFonts embedSystemFonts saveSubsetFonts saveFormsData mirrorMargins alignBordersAndEdges ' +
    'bordersDoNotSurroundHeader bordersDoNotSurroundFooter gutterAtTop hideSpellingErrors hideGrammaticalErrors ' +
    'activeWritingStyle proofState formsDesign attachedTemplate linkStyles stylePaneFormatFilter ' +
    'stylePaneSortMethod documentType mailMerge revisionView trackRevisions doNotTrackMoves doNotTrackFormatting ' +
    'documentProtection autoFormatOverride styleLockTheme styleLockQFSet defaultTabStop autoHyphenation ' +
    'consecutiveHyphenLimit hyphenationZone doNotHyphenateCaps showEnvelope summaryLength clickAndTypeStyle ' +
    'defaultTableStyle evenAndOddHeaders bookFoldRevPrinting bookFoldPrinting bookFoldPrintingSheets ' +
    'drawingGridHorizontalSpacing drawingGridVerticalSpacing displayHorizontalDrawingGridEvery ' +
    'displayVerticalDrawingGridEvery doNotUseMarginsForDrawingGridOrigin drawingGridHorizontalOrigin ' +
    'drawingGridVerticalOrigin doNotShadeFormData noPunctuationKerning characterSpacingControl printTwoOnOne ' +
    'strictFirstAndLastChars noLineBreaksAfter noLineBreaksBefore savePreviewPicture doNotValidateAgainstSchema ' +
    'saveInvalidXml ignoreMixedContent alwaysShowPlaceholderText doNotDemarcateInvalidXml saveXmlDataOnly ' +
    'useXSLTWhenSaving saveThroughXslt showXMLTags alwaysMergeEmptyNamespace updateFields hdrShapeDefaults ' +
    'footnotePr endnotePr compat docVars rsids m:mathPr attachedSchema themeFontLang clrSchemeMapping ' +
    'doNotIncludeSubdocsInStats doNotAutoCompressPictures forceUpgrade captions readModeInkLockDown smartTagType ' +
    'sl:schemaLibrary shapeDefaults doNotEmbedSmartTags decimalSymbol listSeparator',
  'w:CT_TblPr':
    'tblStyle tblpPr tblOverlap bidiVisual tblStyleRowBandSize tblStyleColBandSize tblW jc tblCellSpacing tblInd ' +
    'tblBorders shd tblLayout tblCellMar tblLook tblCaption tblDescription tblPrChange',
  'w:CT_TcPr':
    'cnfStyle tcW gridSpan hMerge vMerge tcBorders shd noWrap tcMar textDirection tcFitText vAlign hideMark ' +
    'headers cellIns/cellDel/cellMerge tcPrChange',
  'w:CT_TrPr':
    'cnfStyle/divId/gridBefore/gridAfter/wBefore/wAfter/cantSplit/trHeight/tblHeader/tblCellSpacing/jc/hidden ins ' +
    'del trPrChange',
  'w:CT_Style':
    'name aliases basedOn next link autoRedefine hidden uiPriority semiHidden unhideWhenUsed qFormat locked personal ' +
    'personalCompose personalReply rsid pPr rPr tblPr trPr tcPr tblStylePr',
  'w:CT_Numbering': 'numPicBullet abstractNum num numIdMacAtCleanup',
  'w:CT_AbstractNum': 'nsid multiLevelType tmpl name styleLink numStyleLink lvl',
  'w:CT_Num': 'abstractNumId lvlOverride',
  'w:CT_NumLvl': 'startOverride lvl',
  'w:CT_Lvl': 'start numFmt lvlRestart pStyle isLgl suff lvlText lvlPicBulletId legacy lvlJc pPr rPr',
  'a:CT_GroupShapeProperties':
    'xfrm noFill/solidFill/gradFill/blipFill/pattFill/grpFill effectLst/effectDag scene3d extLst',
  'a:CT_TextBody': 'bodyPr lstStyle p',
  'a:CT_ShapeProperties':
    'xfrm custGeom/prstGeom noFill/solidFill/gradFill/blipFill/pattFill/grpFill ln effectLst/effectDag scene3d ' +
    'sp3d extLst',
  'a:CT_LineProperties':
    'noFill/solidFill/gradFill/pattFill prstDash/custDash round/bevel/miter headEnd tailEnd extLst',
  'a:CT_NonVisualConnectorProperties': 'cxnSpLocks stCxn endCxn extLst',
  'a:CT_TableProperties':
    'noFill/solidFill/gradFill/blipFill/pattFill/grpFill effectLst/effectDag tableStyle/tableStyleId extLst',
  'a:CT_TableCellProperties':
    'lnL lnR lnT lnB lnTlToBr lnBlToTr cell3D noFill/solidFill/gradFill/blipFill/pattFill/grpFill headers extLst',
  'a:CT_EffectList': 'blur fillOverlay glow innerShdw outerShdw prstShdw reflection softEdge',
  'a:CT_TextBodyProperties': 'prstTxWarp noAutofit/normAutofit/spAutoFit scene3d sp3d/flatTx extLst',
  'a:CT_TextParagraphProperties':
    'lnSpc spcBef spcAft buClrTx/buClr buSzTx/buSzPct/buSzPts buFontTx/buFont buNone/buAutoNum/buChar/buBlip ' +
    'tabLst defRPr extLst',
  'a:CT_TextCharacterProperties':
    'ln noFill/solidFill/gradFill/blipFill/pattFill/grpFill effectLst/effectDag highlight uLnTx/uLn uFillTx/uFill ' +
    'latin ea cs sym hlinkClick hlinkMouseOver rtl extLst',
  'a:CT_Blip':
    'alphaBiLevel/alphaCeiling/alphaFloor/alphaInv/alphaMod/alphaModFix/alphaRepl/biLevel/blur/clrChange/clrRepl/duotone/fillOverlay/grayscl/hsl/lum/tint ' +
    'extLst',
  'a:CT_BlipFillProperties': 'blip srcRect tile/stretch',
  'a:CT_NonVisualDrawingProps': 'hlinkClick hlinkHover extLst',
  'wp:CT_Anchor':
    'simplePos positionH positionV extent effectExtent wrapNone/wrapSquare/wrapTight/wrapThrough/wrapTopAndBottom ' +
    'docPr cNvGraphicFramePr a:graphic',
  'wp:CT_Inline': 'extent effectExtent docPr cNvGraphicFramePr a:graphic',
  'p:CT_Shape': 'nvSpPr spPr style txBody extLst',
  'p:CT_Picture': 'nvPicPr blipFill spPr style extLst',
  'p:CT_GroupShape': 'nvGrpSpPr grpSpPr sp/grpSp/graphicFrame/cxnSp/pic/contentPart extLst',
  'p:CT_GraphicalObjectFrame': 'nvGraphicFramePr xfrm a:graphic extLst',
  'p:CT_Connector': 'nvCxnSpPr spPr style extLst',
  'p:CT_Presentation':
    'sldMasterIdLst notesMasterIdLst handoutMasterIdLst sldIdLst sldSz notesSz smartTags embeddedFontLst ' +
    'custShowLst photoAlbum custDataLst kinsoku defaultTextStyle modifyVerifier extLst',
  'p:CT_PresentationProperties': 'htmlPubPr webPr prnPr showPr clrMru extLst',
  'p:CT_ViewProperties':
    'normalViewPr slideViewPr outlineViewPr notesTextViewPr sorterViewPr notesViewPr gridSpacing extLst',
  'p:CT_Slide': 'cSld clrMapOvr transition timing extLst',
  'p:CT_CommonSlideData': 'bg spTree custDataLst controls extLst',
  'p:CT_SlideLayout': 'cSld clrMapOvr transition timing hf extLst',
  'p:CT_NotesMaster': 'cSld clrMap hf notesStyle extLst',
  'p:CT_NotesSlide': 'cSld clrMapOvr extLst',
  'p:CT_SlideMaster': 'cSld clrMap sldLayoutIdLst transition timing hf txStyles extLst',
  's:CT_Stylesheet': 'numFmts fonts fills borders cellStyleXfs cellXfs cellStyles dxfs tableStyles colors extLst',
  's:CT_Worksheet':
    'sheetPr dimension sheetViews sheetFormatPr cols sheetData sheetCalcPr sheetProtection protectedRanges ' +
    'scenarios autoFilter sortState dataConsolidate customSheetViews mergeCells phoneticPr conditionalFormatting ' +
    'dataValidations hyperlinks printOptions pageMargins pageSetup headerFooter rowBreaks colBreaks ' +
    'customProperties cellWatches ignoredErrors smartTags drawing legacyDrawing legacyDrawingHF drawingHF picture ' +
    'oleObjects controls webPublishItems tableParts extLst',
  's:CT_Workbook':
    'fileVersion fileSharing workbookPr workbookProtection bookViews sheets functionGroups externalReferences ' +
    'definedNames calcPr oleSize customWorkbookViews pivotCaches smartTagPr smartTagTypes webPublishing ' +
    'fileRecoveryPr webPublishObjects extLst',
  's:CT_Table': 'autoFilter sortState tableColumns tableStyleInfo extLst',
  's:CT_TableColumn': 'calculatedColumnFormula totalsRowFormula xmlColumnPr extLst',
  's:CT_QueryTableRefresh': 'queryTableFields queryTableDeletedFields sortState extLst',
  's:CT_PivotCacheDefinition':
    'cacheSource cacheFields cacheHierarchies kpis tupleCache calculatedItems calculatedMembers dimensions ' +
    'measureGroups maps extLst',
};

/**
 * Follows the keys of the table, so a new entry there extends this type without further work. The
 * expanded `types` are keyed by plain strings instead, so a lookup there can come back undefined.
 */
export type SchemaType = keyof typeof ORDERS;

/**
 * Expands one order string: spaces part the places and slashes part the names that share one. The
 * result keeps the order of the string, and that order is the whole point of the table.
 */
function slotsOf(type: string, order: string): string[][] {
  // The type must carry a prefix, as it is what names without one receive: `wp:CT_Inline` gives
  // `wp`, so its `extent` becomes `wp:extent`, while `a:graphic` has to be spelled out.
  const prefix = type.slice(0, type.indexOf(':'));
  // There are three cases. `m:mathPr` has a prefix that `NAMESPACES` lacks, so it turns into its
  // full name with the namespace in braces; `w14:glow` stays as it is; `rStyle` in a `w` type
  // becomes `w:rStyle`. The special names are looked up first, because they contain a colon and
  // would otherwise pass through unchanged.
  const nameOf = (name: string) => OTHER_NAMES[name] ?? (name.includes(':') ? name : `${prefix}:${name}`);
  // Splits at each single space, so a string continued on the next line needs exactly one space at
  // the joint. None would fuse two names into one, and two would add a place with an empty name.
  return order.split(' ').map((slot) => slot.split('/').map(nameOf));
}

/**
 * Each type maps to its places, and each place to the names that may stand there.
 * `a:CT_BlipFillProperties` becomes `a:blip`, then `a:srcRect`, then one place with both `a:tile`
 * and `a:stretch`. The freeze covers the outer object only; the lists inside are protected by
 * their readonly types.
 */
const types: Readonly<Record<string, readonly (readonly string[])[]>> = Object.freeze(
  Object.fromEntries(Object.entries(ORDERS).map(([type, order]) => [type, slotsOf(type, order)])),
);

/**
 * Both ends belong to the range, as the upper limits below are themselves the largest numbers
 * allowed.
 */
export interface IdentityRange {
  min: number;
  max: number;
}

/**
 * The largest unsigned 32-bit number, 4294967295.
 */
const MAX_32 = 0xffffffff;
/**
 * The largest signed 32-bit number, 2147483647. Slide ids end here and the ids of masters and
 * layouts begin one higher, at 2147483648, so the two ranges never meet. That start is written as
 * a power because `1 << 31` is negative in JavaScript.
 */
const MAX_31 = 0x7fffffff;

/** The numbers that new identities of a kind may take. Other kinds have no bounds. */
const limits: Readonly<Record<string, IdentityRange>> = Object.freeze({
  shape: { min: 0, max: MAX_32 },
  docPr: { min: 0, max: MAX_32 },
  timing: { min: 0, max: MAX_32 },
  sldId: { min: 256, max: MAX_31 },
  sldMasterId: { min: 2 ** 31, max: MAX_32 },
  sldLayoutId: { min: 2 ** 31, max: MAX_32 },
  revision: { min: 0, max: MAX_31 },
  numPicBulletId: { min: 0, max: MAX_31 },
  numId: { min: 0, max: MAX_31 },
  abstractNumId: { min: 0, max: MAX_31 },
});

/**
 * The `presetAdjust` in here is the table of defaults by preset name, not the function of the same
 * name below, which reads it. A kind that `limits` doesn't list gives undefined, which stands for
 * no bounds.
 */
export const schema = Object.freeze({ namespaces: NAMESPACES, types, limits, presetAdjust: PRESET_ADJUST });

/** The guides for a preset shape's adjustments; empty when none is given. */
export function presetAdjust(preset: string, values: Readonly<Record<string, unknown>> = {}): string {
  // Values may come as text, so `'20000'` counts as 20000. What gives no finite number, such as
  // `'much'` or undefined, is dropped as if it had not been given. Null is different: `Number`
  // makes it 0, and it is kept.
  const given = Object.entries(values)
    .map(([name, value]) => [name, value === undefined ? NaN : Number(value)] as const)
    .filter(([, value]) => Number.isFinite(value));
  // With no usable value nothing is written, not even the defaults. This covers an empty object as
  // well as one whose values were dropped above.
  if (given.length === 0) return '';
  const chosen = new Map(given);
  // The own-property check keeps a preset called `constructor`, for example, from finding
  // something that objects inherit. An unknown preset has no defaults.
  const defaults = Object.hasOwn(schema.presetAdjust, preset) ? schema.presetAdjust[preset] : undefined;
  // For a known preset its list decides the names and their order. A `wedgeRoundRectCallout` given
  // only `adj2` as 50000 gets `adj1` -20833 and `adj3` 16667 from the defaults. A name missing
  // from the list is left out, like `extra` for `star5`; if only such names are given, the
  // defaults are written in full. An unknown preset has nothing to be checked against, so what was
  // given is written in its own order.
  const guides = defaults?.map(([name, value]) => [name, chosen.get(name) ?? value] as const) ?? given;
  // Guides take whole numbers here. `Math.round` sends halves upwards, so 40000.5 becomes 40001
  // but -2.5 becomes -2. Names are escaped because for an unknown preset they come straight from
  // the caller and may hold a quote.
  return guides.map(([name, value]) => `<a:gd name="${esc(name)}" fmla="val ${Math.round(value)}"/>`).join('');
}
