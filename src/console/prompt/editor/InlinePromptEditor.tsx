import { useLexicalComposerContext } from '@lexical/react/LexicalComposerContext';
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { type ChipMarks, registerPromptClipboard } from './clipboard';
import { type HostPrompt, type PromptSync, startPromptSync } from './promptSync';

interface InlinePromptEditorProps extends HostPrompt {
  reportsLate?: boolean;
  marks?: ChipMarks;
  inputRef: RefObject<HTMLTextAreaElement | null>;
  onPromptChange(text: string, caret: number): void;
}

/** Ties the editor around it to its host. It stands after the editable area and the mirror, which it needs mounted. */
export function InlinePromptEditor({
  prompt,
  tokens,
  inputRef,
  reportsLate,
  marks,
  onPromptChange,
}: InlinePromptEditorProps) {
  const [editor] = useLexicalComposerContext();
  const sync = useRef<PromptSync>(undefined);
  // A host that refuses an edit has nothing new to render, and the edit must leave the screen all the same.
  const [reports, setReports] = useState(0);
  const readHost = useEffectEvent(() => ({ prompt, tokens }));
  const report = useEffectEvent((text: string, caret: number) => {
    onPromptChange(text, caret);
    setReports(count => count + 1);
  });

  useLayoutEffect(() => {
    const root = editor.getRootElement();
    const mirror = inputRef.current;
    if (!root || !mirror) return;
    sync.current = startPromptSync({
      editor,
      root,
      mirror,
      initial: readHost(),
      reportsLate,
      onPromptChange: (text, caret) => report(text, caret),
    });
    return sync.current.stop;
  }, [editor, inputRef, reportsLate]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every report wants an answer.
  useLayoutEffect(() => sync.current?.receive({ prompt, tokens }), [prompt, tokens, reports]);

  useEffect(() => registerPromptClipboard(editor, marks), [editor, marks]);
  return null;
}
