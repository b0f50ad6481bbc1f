import { LexicalComposer } from '@lexical/react/LexicalComposer';
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext';
import { ContentEditable } from '@lexical/react/LexicalContentEditable';
import { LexicalErrorBoundary } from '@lexical/react/LexicalErrorBoundary';
import { PlainTextPlugin } from '@lexical/react/LexicalPlainTextPlugin';
import { COMMAND_PRIORITY_HIGH, KEY_DOWN_COMMAND } from 'lexical';
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { isComposingKey } from '@/kit/keys';
import type { PromptToken } from '../text/tokens';
import { ChipContext } from './Chips';
import { PromptCapsuleNode, PromptMentionNode, PromptTimeSpanNode } from './chipNodes';
import type { ChipMarks } from './clipboard';
import { buildEditorContent } from './content';
import styles from './editor.module.css';
import { InlinePromptEditor } from './InlinePromptEditor';
import { type ChipCallbacks, useChipEditing } from './useChipEditing';

export interface PromptRichEditorProps extends ChipCallbacks {
  prompt: string;
  /** The mentions, capsules and time spans in `prompt`. */
  tokens: readonly PromptToken[];
  /** Gets the mirror: see mirror.ts. */
  inputRef: RefObject<HTMLTextAreaElement | null>;
  /** The accessible name. */
  label?: string;
  placeholder?: string;
  /** `--prompt-min-height` and `--prompt-max-height` size the editable area. */
  className?: string;
  contentClassName?: string;
  /** A picker has the arrows, Enter and Escape. */
  pickerOpen?: boolean;
  /** Takes no changes by hand; those of the host still show. */
  readOnly?: boolean;
  /** Typed text shows before the host hears of it: for texts that are so long that what the host does would be felt. */
  reportsLate?: boolean;
  /** The kind of chips that may be pasted. Left out, pasted text is plain. */
  marks?: ChipMarks;
  /** Stands at the start of the first line. */
  leadingChip?: ReactNode;
  /** The host answers at once with `prompt` and `tokens`; an edit that it doesn't take is taken back. */
  onPromptChange(text: string, caret: number): void;
  /** Not called for the keys of an input method. Preventing the default keeps a key from the editor. */
  onKeyDown?(event: KeyboardEvent): void;
  onContextMenu?(event: MouseEvent): void;
  getMentionLabel(token: PromptToken): string;
  renderMentionPreview(token: PromptToken): ReactNode;
}

const pickerKeys = new Set(['ArrowUp', 'ArrowDown', 'Enter', 'Escape']);

/** Edits a prompt as plain text, and shows its mentions and capsules as chips. */
export function PromptRichEditor(props: PromptRichEditorProps) {
  const [initialConfig] = useState(() => ({
    namespace: 'corvane-inline-prompt-editor',
    nodes: [PromptMentionNode, PromptCapsuleNode, PromptTimeSpanNode],
    editorState: () => buildEditorContent(props.tokens),
    onError(error: Error) {
      throw error;
    },
  }));
  return (
    <LexicalComposer initialConfig={initialConfig}>
      <EditorShell {...props} />
    </LexicalComposer>
  );
}

function EditorShell(props: PromptRichEditorProps) {
  const { label = '提示词', leadingChip, getMentionLabel, renderMentionPreview } = props;
  const [editor] = useLexicalComposerContext();
  const box = useRef<HTMLDivElement>(null);
  const { actions, armedKey, handleKey, keepChipFromDoubleClick, disarm } = useChipEditing(props);
  const chipHost = useMemo(
    () => ({ ...actions, armedKey, getMentionLabel, renderMentionPreview }),
    [actions, armedKey, getMentionLabel, renderMentionPreview],
  );

  useEffect(() => {
    const isTaken = (event: globalThis.KeyboardEvent) => event.defaultPrevented || isComposingKey(event);
    return editor.registerCommand(KEY_DOWN_COMMAND, isTaken, COMMAND_PRIORITY_HIGH);
  }, [editor]);

  useEffect(() => editor.setEditable(!props.readOnly), [editor, props.readOnly]);

  function onKeyDown(event: KeyboardEvent) {
    // A chip's own field has its keys to itself.
    if (isComposingKey(event) || event.target instanceof HTMLInputElement) return;
    if (props.pickerOpen && pickerKeys.has(event.key)) event.preventDefault();
    else handleKey(event);
    if (!event.defaultPrevented) props.onKeyDown?.(event);
  }

  return (
    <div ref={box} className={`${styles.box} ${props.className ?? ''}`} data-prompt-editor>
      <ChipContext value={chipHost}>
        <PlainTextPlugin
          ErrorBoundary={LexicalErrorBoundary}
          placeholder={<div className={styles.placeholder}>{props.placeholder}</div>}
          contentEditable={
            <ContentEditable
              aria-label={label}
              aria-multiline
              spellCheck={false}
              className={`${styles.content} ${props.contentClassName ?? ''}`}
              // Before the editor kit, which listens on the element itself.
              onKeyDownCapture={onKeyDown}
              onMouseDown={keepChipFromDoubleClick}
              onContextMenu={props.onContextMenu}
              onBlur={disarm}
              onScroll={({ currentTarget }) => {
                if (leadingChip) box.current?.style.setProperty('--scrolled', `${currentTarget.scrollTop}px`);
              }}
            />
          }
        />
      </ChipContext>
      {leadingChip && (
        <div ref={indentByWidth} className={styles.leading}>
          {leadingChip}
        </div>
      )}
      <textarea
        ref={props.inputRef}
        className={styles.mirror}
        readOnly
        aria-hidden
        tabIndex={-1}
        wrap="off"
      />
      <InlinePromptEditor {...props} />
    </div>
  );
}

/** The first line makes room for the chip that lies over it. */
function indentByWidth(chip: HTMLDivElement) {
  const style = chip.parentElement?.style;
  const observer = new ResizeObserver(() => style?.setProperty('--indent', `${chip.offsetWidth}px`));
  observer.observe(chip);
  return () => {
    observer.disconnect();
    style?.removeProperty('--indent');
    style?.removeProperty('--scrolled');
  };
}
