import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext';
import {
  $getRoot,
  COMMAND_PRIORITY_HIGH,
  DRAGOVER_COMMAND,
  DRAGSTART_COMMAND,
  DROP_COMMAND,
  mergeRegister,
  type NodeKey,
} from 'lexical';
import {
  type KeyboardEvent,
  type MouseEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { PromptToken, TimeSpan } from '../text/tokens';
import { chipAround, offsetAtPointer, offsetOfPosition, readSelectionOffsets } from './caret';
import { readChips } from './content';

export interface ChipCallbacks {
  onMentionClick?(token: PromptToken): void;
  onMentionRemove?(token: PromptToken): void;
  /** The mention, by its place among the mentions of the tokens, was dropped at this offset. */
  onMentionReorder?(mentionIndex: number, offset: number): void;
  onCapsuleRemove?(token: PromptToken): void;
  onTimeSpanChange?(token: PromptToken, span: TimeSpan): void;
  /** Called when a time span was dropped at this offset of the prompt. */
  onTimeSpanMove?(token: PromptToken, offset: number): void;
}

const armedMs = 2000;

/** Clicks, keys and drags that concern a chip as a whole. The host makes the changes. */
export function useChipEditing(host: ChipCallbacks & { tokens: readonly PromptToken[] }) {
  const [editor] = useLexicalComposerContext();
  const [armedKey, setArmedKey] = useState<NodeKey>();
  const dragged = useRef<NodeKey>(undefined);
  // The chips keep their handlers, so that typing draws none of them anew.
  const latest = useRef(host);
  useLayoutEffect(() => {
    latest.current = host;
  });

  const actions = useMemo(() => {
    const tokenOf = (key: NodeKey) => editor.read(readChips).find(chip => chip.key === key)?.token;
    return {
      tokenOf,
      click(key: NodeKey) {
        const token = tokenOf(key);
        if (token) latest.current.onMentionClick?.(token);
      },
      remove(key: NodeKey) {
        const token = tokenOf(key);
        if (token) latest.current[token.isCapsule ? 'onCapsuleRemove' : 'onMentionRemove']?.(token);
      },
      changeTimeSpan(key: NodeKey, span: TimeSpan) {
        const token = tokenOf(key);
        if (token) latest.current.onTimeSpanChange?.(token, span);
      },
      setDragged(key: NodeKey | undefined) {
        dragged.current = key;
      },
    };
  }, [editor]);

  const readCaret = () => {
    const root = editor.getRootElement();
    const selection = root ? readSelectionOffsets(root) : undefined;
    return selection?.start === selection?.end ? selection?.end : undefined;
  };

  const disarmWhenLeft = useEffectEvent(() => {
    if (armedKey && actions.tokenOf(armedKey)?.end !== readCaret()) setArmedKey(undefined);
  });
  useEffect(() => {
    if (!armedKey) return;
    const timer = setTimeout(() => setArmedKey(undefined), armedMs);
    return mergeRegister(
      editor.registerUpdateListener(() => disarmWhenLeft()),
      () => clearTimeout(timer),
    );
  }, [editor, armedKey]);

  const drop = useEffectEvent((event: DragEvent) => {
    const root = editor.getRootElement();
    const token = readChips().find(chip => chip.key === dragged.current)?.token;
    dragged.current = undefined;
    if (!root || !token) return false;
    event.preventDefault();
    const index = host.tokens
      .filter(({ isMention }) => isMention)
      .findIndex(({ start }) => start === token.start);
    const offset = offsetAtPointer(root, event.clientX, event.clientY) ?? readCaret();
    if (offset === undefined) return true;
    if (token.timeSpan) host.onTimeSpanMove?.(token, offset);
    else host.onMentionReorder?.(index, offset);
    return true;
  });
  useEffect(() => {
    const allowDrop = (event: DragEvent) => {
      if (!dragged.current) return false;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
      return true;
    };
    return mergeRegister(
      editor.registerCommand(
        DRAGSTART_COMMAND,
        ({ target }) => chipAround(target) !== null,
        COMMAND_PRIORITY_HIGH,
      ),
      editor.registerCommand(DRAGOVER_COMMAND, allowDrop, COMMAND_PRIORITY_HIGH),
      editor.registerCommand(DROP_COMMAND, event => drop(event), COMMAND_PRIORITY_HIGH),
    );
  }, [editor]);

  // The browser paints a selection over words only.
  useEffect(() => {
    const show = () => {
      const selection = getSelection();
      const hasWords = selection !== null && !selection.isCollapsed;
      for (const chip of editor.getRootElement()?.querySelectorAll('[data-prompt-token-type]') ?? [])
        chip.toggleAttribute('data-selected', hasWords && selection.containsNode(chip));
    };
    document.addEventListener('selectionchange', show);
    return () => document.removeEventListener('selectionchange', show);
  }, [editor]);

  /**
   * A double click selects words. The browser would also take a chip beside the caret, or one that begins the next line,
   * and what is typed or pasted next would replace it.
   */
  function keepChipFromDoubleClick(event: MouseEvent): void {
    const [root, selection] = [editor.getRootElement(), getSelection()];
    const caret = event.detail === 2 ? readCaret() : undefined;
    if (!root || !selection || caret === undefined) return;
    const { anchorNode, anchorOffset } = selection;
    // The browser selects after this event, and a drag goes on from what is selected then.
    setTimeout(() => {
      const range = readSelectionOffsets(root);
      const [chips, text] = editor.read(() => [readChips(), $getRoot().getTextContent()]);
      if (range && !chips.some(({ token }) => token.start < range.end && token.end > range.start)) return;
      selection.collapse(anchorNode, anchorOffset);
      const isBehindChip = chips.some(({ token }) => token.end === caret);
      const isBeforeChip = chips.some(({ token }) => token.start === caret);
      const endsWord = isBeforeChip && !isBehindChip && /[\p{L}\p{N}]$/u.test(text.slice(0, caret));
      if (endsWord) selection.modify('extend', 'backward', 'word');
    });
  }

  /** From before a chip that begins the text, the browser finds no end of the line. */
  function stepOverFirstChip({ shiftKey }: KeyboardEvent): void {
    const [root, selection] = [editor.getRootElement(), getSelection()];
    if (!root || !selection || editor.read(readChips)[0]?.token.start !== 0) return;
    // Of a selection, the end counts that the keys move.
    if (offsetOfPosition(root, selection.focusNode, selection.focusOffset) > 0) return;
    if (!shiftKey) selection.collapseToStart();
    selection.modify(shiftKey ? 'extend' : 'move', 'forward', 'character');
  }

  /** Delete removes the mention at the caret; Backspace warns first, since it is often held down. */
  function handleKey(event: KeyboardEvent): void {
    setArmedKey(undefined);
    if (event.key === 'End') stepOverFirstChip(event);
    if ((event.key !== 'Backspace' && event.key !== 'Delete') || !host.onMentionRemove) return;
    const caret = readCaret();
    const mentions = editor.read(readChips).filter(({ token }) => token.isMention);
    const next = mentions.find(({ token }) => token.start === caret);
    const previous = next ? undefined : mentions.find(({ token }) => token.end === caret);
    const chip = event.key === 'Delete' ? next : previous;
    if (!chip) return;
    event.preventDefault();
    if (event.key === 'Delete' || chip.key === armedKey) host.onMentionRemove(chip.token);
    else setArmedKey(chip.key);
  }

  return { actions, armedKey, handleKey, keepChipFromDoubleClick, disarm: () => setArmedKey(undefined) };
}
