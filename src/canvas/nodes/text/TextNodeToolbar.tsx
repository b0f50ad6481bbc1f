import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext';
import { Check, Copy, Save } from 'lucide-react';
import { type MouseEvent, type Ref, useEffect, useState } from 'react';
import { isHeard, sendWindowEvent } from '@/common/windowEvents';
import { IconButton, type IconButtonProps } from '@/kit/controls/IconButton';
import { toast } from '@/kit/dialogs/toast';
import { useFlash } from '@/kit/useFlash';
import { writeClipboard } from '@/kit/writeClipboard';
import { FloatingBar } from '../toolbar/barPieces';
import { BackgroundPalette } from './BackgroundPalette';
import { $editorMarkdown } from './editorContent';
import { $readFormatState, formatControls, plainFormat } from './textFormats';
import styles from './toolbar.module.css';

interface TextNodeToolbarProps {
  nodeId: string;
  backgroundColor: unknown;
  onChange(data: { backgroundColor: string }): void;
  ref: Ref<HTMLDivElement>;
}

/** The editor keeps its selection. The system's colour picker opens only for a press that takes the focus. */
function keepSelection(event: MouseEvent) {
  if (!(event.target instanceof HTMLInputElement)) event.preventDefault();
}

const Tool = ({ title, ...button }: Omit<IconButtonProps, 'label'> & { title: string }) => (
  <IconButton label={title} title={title} aria-pressed={button.active} {...button} />
);

export function TextNodeToolbar({ nodeId, backgroundColor, onChange, ref }: TextNodeToolbarProps) {
  const [editor] = useLexicalComposerContext();
  const [format, setFormat] = useState(() => editor.getEditorState().read($readFormatState) ?? plainFormat);
  const [isCopied, flashCopied] = useFlash(1200);
  useEffect(
    () =>
      editor.registerUpdateListener(({ editorState }) => {
        const found = editorState.read($readFormatState);
        if (found) setFormat(found);
      }),
    [editor],
  );

  function copy() {
    if (isCopied) return;
    writeClipboard(editor.read($editorMarkdown)).then(flashCopied, () =>
      toast.error('复制失败，请手动选中文本复制'),
    );
  }

  function save() {
    editor.focus();
    sendWindowEvent('orvex_open_text_save_modal', { nodeId });
  }

  return (
    <FloatingBar label="文字格式">
      <div ref={ref} className={`cx-row cx-near ${styles.toolbar}`} onMouseDownCapture={keepSelection}>
        <BackgroundPalette
          value={backgroundColor}
          onChange={colour => onChange({ backgroundColor: colour })}
          onDone={() => editor.focus()}
        />
        {Object.entries(formatControls).map(([name, controls]) => (
          <div key={name} className={styles.group}>
            {controls.map(({ text, title, isPressed, apply }) => (
              <Tool
                key={title}
                title={title}
                active={isPressed?.(format)}
                data-glyph={text}
                onClick={() => {
                  apply(editor, isPressed?.(format) ?? false);
                  editor.focus();
                }}
              >
                {text}
              </Tool>
            ))}
          </div>
        ))}
        <div className={styles.group}>
          <Tool title="复制 Markdown" active={isCopied} onClick={copy}>
            {isCopied ? <Check /> : <Copy />}
          </Tool>
          {isHeard('orvex_open_text_save_modal') && (
            <Tool title="保存到资产库" onClick={save}>
              <Save />
            </Tool>
          )}
        </div>
      </div>
    </FloatingBar>
  );
}
