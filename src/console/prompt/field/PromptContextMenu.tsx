/*
 * Shows a menu at the pointer that copies, cuts, pastes or clears in a prompt. It works on the
 * prompt and the selection handed in as props: a change is computed from them and leaves through
 * `onEdit`, so the editor itself isn't touched here. The clipboard answers later and may refuse,
 * which ends in a warning and leaves the prompt as it was.
 */
import { useState } from 'react';
import { createPortal } from 'react-dom';
import { toast } from '@/kit/dialogs/toast';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { writeClipboard } from '@/kit/writeClipboard';
import { zLayers } from '@/kit/zLayers';
import { type ChipMarks, copyPromptText, promptOfClipboard } from '../editor/clipboard';
import { type PromptEdit, replaceRange, type TextRange } from '../text/edits';

/** The place where the menu was opened, and the selection from before the menu took the focus. */
export interface MenuCall {
  x: number;
  y: number;
  selection: TextRange;
}

interface PromptContextMenuProps extends MenuCall {
  prompt: string;
  marks: ChipMarks | undefined;
  onEdit(edit: PromptEdit): void;
  onClose(): void;
}

/**
 * The room the menu needs below the pointer. In a window 800 high, a call at y = 700 comes to 850
 * and opens upwards; one at y = 650 comes to just 800 and still opens downwards.
 */
const menuHeight = 150;

export function PromptContextMenu({
  x,
  y,
  selection,
  prompt,
  marks,
  onEdit,
  onClose,
}: PromptContextMenuProps) {
  // Held in state, since the menu needs another render once the span it hangs on exists.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const selected = prompt.slice(selection.start, selection.end);
  const replace = (text: string) => onEdit(replaceRange(prompt, selection, text));
  const copy = () => writeClipboard(copyPromptText(selected, marks));
  const refused = () => toast.warning('无法访问剪贴板，请使用键盘快捷键');
  const items = [
    { key: 'copy', label: '复制', disabled: !selected, onSelect: () => copy().catch(refused) },
    {
      key: 'cut',
      label: '剪切',
      disabled: !selected,
      // The stretch goes only after the clipboard has taken it, so a refused write loses no text.
      onSelect: () => copy().then(() => replace(''), refused),
    },
    {
      key: 'paste',
      label: '粘贴',
      onSelect: () =>
        // A picture on the clipboard has no text, and changes nothing.
        navigator.clipboard.readText().then(text => text && replace(promptOfClipboard(text, marks)), refused),
    },
    { key: 'line', separator: true },
    { key: 'clear', label: '清空', danger: true, onSelect: () => onEdit({ value: '', cursorPosition: 0 }) },
  ];
  return (
    <>
      {createPortal(<span ref={setAnchor} style={{ position: 'fixed', left: x, top: y }} />, document.body)}
      <DropdownMenu
        open
        anchorEl={anchor}
        items={items}
        placement={y + menuHeight > innerHeight ? 'top' : 'bottom'}
        gap={0}
        minWidth={152}
        zIndex={zLayers.MENU}
        onClose={onClose}
      />
    </>
  );
}
