import { type MouseEvent, Suspense, useEffect, useState, type WheelEvent } from 'react';
import { isCanvasReadonly, peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { Point } from '@/canvas/model/records';
import { latePart } from '@/kit/late/latePart';
import type { NodeView } from '../registry/records';
import { isJustMade } from '../shell/isJustMade';
import { paintOf } from './backgrounds';
import { editedTextStore } from './editedText';
import { StaticText } from './StaticText';
import { TextEditorFailure } from './TextEditorFailure';
import styles from './text.module.css';

export const TextEditor = latePart(async () => (await import('./TextEditor')).TextEditor, TextEditorFailure);

let lastEditedId: string | undefined;

/** An empty text that the user has just made; one that a model was to write, and failed, is none. */
function isNewText({ id, data }: NodeView): boolean {
  const isEmpty = data.mode === 'TEXT' && !data.prompt && data.status !== 'error';
  return isEmpty && isJustMade(id) && id !== lastEditedId && !peekCanvasReadonly();
}

/** The canvas looks for this mark when the wheel reaches it. A text that fits lets it pan, and none keeps it from zooming. */
function claimWheel({ currentTarget: text, ctrlKey, metaKey }: WheelEvent<HTMLElement>, scrolls: boolean) {
  text.classList.toggle('nowheel', scrolls && !ctrlKey && !metaKey && text.scrollHeight > text.clientHeight);
}

/** The text of a node without media. The node drags like any other until a double-click opens the editor. */
export function TextBody({ node }: { node: NodeView }) {
  const { data } = node;
  const [editing, setEditing] = useState<{ caretAt?: Point } | undefined>(() =>
    isNewText(node) ? {} : undefined,
  );
  const isEdited = editing !== undefined;
  useEffect(() => {
    if (!isEdited) return;
    editedTextStore.setState(node.id, true);
    return () => {
      if (editedTextStore.getState() === node.id) editedTextStore.setState(null, true);
    };
  }, [isEdited, node.id]);
  const markdown = data.prompt ?? '';
  const scrolls = node.isOnlySelected || isEdited;

  function open(event: MouseEvent) {
    event.stopPropagation();
    if (!editing && !data.foldStack && !isCanvasReadonly())
      setEditing({ caretAt: { x: event.clientX, y: event.clientY } });
  }

  function close() {
    lastEditedId = node.id;
    setEditing(undefined);
  }

  const text = markdown ? (
    <StaticText markdown={markdown} />
  ) : (
    <p className={styles.placeholder}>双击输入文字</p>
  );
  return (
    <section
      aria-label="节点文字"
      className={`${styles.body} ${editing ? 'nodrag nopan nokey' : ''} ${scrolls ? styles.scrolls : ''}`}
      style={paintOf(data.backgroundColor)}
      onDoubleClick={open}
      onWheelCapture={event => claimWheel(event, scrolls)}
    >
      {data.textOrigin === 'ai' && (
        <span className={styles.origin} aria-hidden>
          AI · TEXT
        </span>
      )}
      {editing ? (
        <Suspense fallback={text}>
          <TextEditor node={node} caretAt={editing.caretAt} onExit={close} />
        </Suspense>
      ) : (
        text
      )}
    </section>
  );
}
