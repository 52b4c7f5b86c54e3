/*
 * Holds the look of the table bar's buttons: icon, group and tip for a key. The table is built
 * once, when the module loads, with icons finished and tips left as functions. Whoever paints a
 * button therefore calls `tip` at that moment and gets the language then in use.
 */
import { lineIcon } from '../../../widgets/icons/svg.ts';
import { inLanguage } from '../../markdown/texts.ts';

interface TableButton {
  /**
   * Finished markup, ready to be put inside a button.
   */
  icon: string;
  /** Neighbours of one number stand together. */
  group: number;
  tip: () => string;
}

/**
 * The plus signs sit in the strip that the table outline leaves free. This one is centred at 12,
 * 19, under an outline that ends at 13; its counterpart is centred at 12, 5, over one that starts
 * at 11.
 */
const PLUS_BELOW = '<path d="M12 16v6M9 19h6"/>';
const PLUS_ABOVE = '<path d="M12 2v6M9 5h6"/>';
/**
 * The same sideways, centred at 19, 12 and, for the left, at 5, 12.
 */
const PLUS_RIGHT = '<path d="M16 12h6M19 9v6"/>';
const PLUS_LEFT = '<path d="M2 12h6M5 9v6"/>';

function button(group: number, drawing: string, chinese: string, english: string): TableButton {
  // Calling `inLanguage` here directly would fix the tip to the language at load time.
  return { group, icon: lineIcon(drawing), tip: () => inLanguage(chinese, english) };
}

/** The buttons of the table bar, by the names that the editor library gives their icons. */
export const TABLE_BUTTONS: Readonly<Record<string, TableButton>> = {
  'insert-rowb': button(
    1,
    `${PLUS_ABOVE}<rect x="3" y="11" width="18" height="10" rx="2"/><path d="M12 11v10"/>`,
    '在上方插入行',
    'Insert row above',
  ),
  'insert-row': button(
    1,
    `<rect x="3" y="3" width="18" height="10" rx="2"/><path d="M12 3v10"/>${PLUS_BELOW}`,
    '在下方插入行',
    'Insert row below',
  ),
  'insert-columnb': button(
    1,
    `${PLUS_LEFT}<rect x="11" y="3" width="10" height="18" rx="2"/><path d="M11 12h10"/>`,
    '在左侧插入列',
    'Insert column on the left',
  ),
  'insert-column': button(
    1,
    `<rect x="3" y="3" width="10" height="18" rx="2"/><path d="M3 12h10"/>${PLUS_RIGHT}`,
    '在右侧插入列',
    'Insert column on the right',
  ),
  up: button(2, '<path d="M12 19V5m-6 6 6-6 6 6"/>', '上移', 'Move up'),
  down: button(2, '<path d="M12 5v14m6-6-6 6-6-6"/>', '下移', 'Move down'),
  left: button(3, '<path d="M4 6h16M4 12h10M4 18h13"/>', '左对齐', 'Align left'),
  center: button(3, '<path d="M4 6h16M7 12h10M5.5 18h13"/>', '居中', 'Centre'),
  right: button(3, '<path d="M4 6h16M10 12h10M7 18h13"/>', '右对齐', 'Align right'),
  'delete-row': button(
    4,
    '<rect x="3" y="3" width="18" height="9" rx="2"/><path d="M12 3v9M9.5 16l5 5m0-5-5 5"/>',
    '删除行',
    'Delete row',
  ),
  'delete-column': button(
    4,
    '<rect x="3" y="3" width="9" height="18" rx="2"/><path d="M3 12h9M16 9.5l5 5m0-5-5 5"/>',
    '删除列',
    'Delete column',
  ),
  table: button(
    4,
    '<path d="M21 11V5a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2v14a2 2 0 0 0 2 2h6M3 9h18M9 3v18M16 16l5 5m0-5-5 5"/>',
    '删除表格',
    'Delete table',
  ),
};
