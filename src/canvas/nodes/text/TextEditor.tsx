import { HorizontalRuleExtension } from '@lexical/extension';
import { HistoryExtension } from '@lexical/history';
import { ListExtension } from '@lexical/list';
import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext';
import { ContentEditable } from '@lexical/react/LexicalContentEditable';
import { LexicalExtensionComposer } from '@lexical/react/LexicalExtensionComposer';
import { RichTextExtension } from '@lexical/rich-text';
import { $getRoot, defineExtension } from 'lexical';
import { type KeyboardEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { undoRouter } from '@/canvas/model/openHistory';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, Point } from '@/canvas/model/records';
import { isComposingKey } from '@/kit/keys';
import { patchNode } from '@/projects/nodePatches';
import type { NodeView } from '../registry/records';
import { FloatingBox } from '../shell/FloatingBox';
import {
  copyAsMarkdown,
  placeCaret,
  registerMarkdownLimits,
  watchEditExit,
  watchMarkdown,
} from './editorBehaviour';
import { $nodesOfMarkdown } from './editorContent';
import { makeRoomForBar } from './makeRoomForBar';
import { TextNodeToolbar } from './TextNodeToolbar';
import styles from './text.module.css';

interface TextEditorProps {
  node: NodeView;
  /** The place of the caret on screen; left out, the caret goes to the end. */
  caretAt?: Point;
  onExit(): void;
}

const editorFor = (markdown: string) =>
  defineExtension({
    name: 'text-node',
    namespace: 'text-node',
    dependencies: [RichTextExtension, ListExtension, HorizontalRuleExtension, HistoryExtension],
    theme: {
      text: { bold: styles.bold, italic: styles.italic, highlight: styles.token },
      hrSelected: styles.chosen,
    },
    $initialEditorState: () => void $getRoot().append(...$nodesOfMarkdown(markdown)),
    register: registerMarkdownLimits,
  });

/** What is written without such a pause is one undo step of the canvas. */
const pauseMs = 3000;

/** Edits a node's `prompt`. */
export function TextEditor(props: TextEditorProps) {
  const [extension] = useState(() => editorFor(props.node.data.prompt ?? ''));
  return (
    <LexicalExtensionComposer extension={extension} contentEditable={null}>
      <EditingSession {...props} />
    </LexicalExtensionComposer>
  );
}

function EditingSession({ node, caretAt, onExit }: TextEditorProps) {
  const [editor] = useLexicalComposerContext();
  const toolbar = useRef<HTMLDivElement>(null);
  const changedAt = useRef(Number.NEGATIVE_INFINITY);

  function change(data: Partial<CanvasNodeData>) {
    if (isCanvasReadonly()) return onExit();
    const now = performance.now();
    if (now > changedAt.current + pauseMs) undoRouter.recordCanvasHistory();
    changedAt.current = now;
    patchNode(node.id, { data, isRecorded: true });
  }

  const write = useEffectEvent((prompt: string) => change({ prompt }));
  const exit = useEffectEvent(onExit);
  useEffect(() => watchMarkdown(editor, prompt => write(prompt)), [editor]);
  useEffect(() => watchEditExit(editor, toolbar, () => exit()), [editor]);
  useEffect(() => placeCaret(editor, caretAt), [editor, caretAt]);
  useEffect(() => makeRoomForBar(node.id), [node.id]);

  function onKeyDown(event: KeyboardEvent) {
    // Saving is the one shortcut of the canvas that means the same in here.
    if (!((event.ctrlKey || event.metaKey) && event.key === 's')) event.stopPropagation();
    if (event.key === 'Escape' && !isComposingKey(event)) onExit();
  }

  return (
    <>
      <ContentEditable
        className={styles.content}
        aria-label="文字"
        spellCheck={false}
        onKeyDown={onKeyDown}
        onCopy={event => copyAsMarkdown(editor, event)}
        onCut={event => copyAsMarkdown(editor, event)}
      />
      <FloatingBox side="above">
        <TextNodeToolbar
          ref={toolbar}
          nodeId={node.id}
          backgroundColor={node.data.backgroundColor}
          onChange={change}
        />
      </FloatingBox>
    </>
  );
}
