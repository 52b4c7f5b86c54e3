/** Words that people use for what the menus call something else. */
const ROWS = `
smartart: intelliart
wordart: lettersart
diagram: intelliart|organization chart
diagrams: intelliart|organization chart
orgchart: intelliart|organization chart
fontwork: lettersart
image: picture|from file
images: picture|from file
pdf: pdf|save as
png: picture|save as
html: web page|save as
photo: picture|photo album
photos: picture|photo album
pic: picture
img: picture
graph: chart
graphs: chart
plot: chart
colour: color
colours: color
grey: gray
centre: center
centred: center
remove: delete|clear
erase: delete|clear|eraser
strikethrough: strike
crossed: strikethrough
margin: page setup
margins: page setup
orientation: page setup|portrait|landscape
landscape: page setup
portrait: page setup
paper: page setup|page size
note: comment|footnote|notes
notes: comment|notes
annotate: comment
toc: table of contents|index and tables
contents: table of contents
sum: autosum
total: autosum|subtotal
totals: autosum|subtotal|total row
redline: track changes
revisions: track changes|reviewer
password: protect|permission|encrypt
encrypt: protect|password
lock: protect|freeze
emoji: symbol
special: symbol|paste special
character: symbol|font
characters: symbol|word count
link: hyperlink
url: hyperlink
links: hyperlink
search: find
locate: find|go to
substitute: replace
swap: replace
uppercase: change case|all caps
lowercase: change case
capital: change case|all caps
capitals: change case|all caps
caps: change case|all caps
bigger: grow font|zoom in
larger: grow font|zoom in
enlarge: grow font|zoom in
smaller: shrink font|zoom out
plain: clear formatting|clear formats
brush: format painter
background: background|page color|fill
height: spacing|row height
list: bullets|numbering
bullet: bullets
numbered: numbering
shading: fill|borders and shading
marker: highlight|bullets
resize: size|column width|row height
fit: autofit|zoom
present: slide show|view show|from beginning
presentation: slide show|view show
play: slide show|view show
slideshow: slide show|view show
speaker: notes
money: currency
dollar: currency
euro: currency
percentage: percent
decimals: decimal
formula: function|formulas
vlookup: function
lookup: function
average: autosum|function
count: function|word count
export: save as|export|pdf
download: save as|export
statistics: word count
stats: word count
dictionary: spelling
spellcheck: spelling
spell: spelling
typo: spelling|autocorrect
proofread: spelling
synonym: thesaurus
synonyms: thesaurus
translate: language
settings: options
preferences: options
appearance: options
theme: design|options
themes: design
shortcut: keyboard shortcuts
shortcuts: keyboard shortcuts
hotkey: keyboard shortcuts
hotkeys: keyboard shortcuts
revert: undo
magnify: zoom
fullscreen: full screen|slide show
citation: footnote
pin: freeze
combine: merge
join: merge
alphabetize: sort
order: sort|bring to front|send to back
clone: duplicate|copy
textbox: text box
shape: shapes|rectangle
arrow: shapes|arrow
rectangle: shapes|rectangle
circle: shapes|oval|ellipse
oval: shapes|ellipse
email: send|mail
mail: mail merge|send
vba: macros
script: macros
quit: close|exit
blank: new
recent: open
author: properties|reviewer
metadata: properties
info: properties
details: properties
tab: tabs|sheet
worksheet: sheet
column: column|columns
row: row|rows
`;

/**
 * Goes from a word of the query to the phrases that count as the same thing. The lookup is by
 * single lower-case words, so a key can't have spaces or capitals, while a phrase may have several
 * words. A phrase must occur whole among the words of a label or alias, or with an s added: total
 * leads to subtotal, which also meets Subtotals. It works one way only: image finds picture, but
 * picture does not look up image. Such a hit counts 3.5, below an exact word at 5 and a beginning
 * at 4.
 */
export const SEARCH_SYNONYMS: ReadonlyMap<string, readonly string[]> = new Map(
  ROWS.trim()
    .split('\n')
    .map((row) => {
      // The row "toc: table of contents|index and tables" gives the key toc and two phrases. The
      // cut needs the colon with one space after it, and spaces around a bar would stay in the
      // phrase and keep it from matching. The trim above removes the line breaks at both ends of
      // the text, which would otherwise make rows with an empty key. If a word had two rows, the
      // later would replace the earlier, so all its phrases belong in one row.
      const [word = '', others = ''] = row.split(': ');
      return [word, others.split('|')];
    }),
);
