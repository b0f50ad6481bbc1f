import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import type { ScriptEditorProps } from '../script/ScriptEditor';
import { clearVoice, type ShownVoiceDocument } from './voiceChoice';

interface OneVoiceScriptProps {
  document: ShownVoiceDocument;
  children(
    script: Pick<
      ScriptEditorProps,
      'value' | 'activeVoiceId' | 'onChange' | 'onRemoveVoice' | 'onChipRemoved'
    >,
  ): ReactNode;
}

/** Shows the script of a page on which one voice speaks. With every key only this part is drawn anew. */
export function OneVoiceScript({ document, children }: OneVoiceScriptProps) {
  const { text, voice } = useStore(document.store);
  return children({
    value: text,
    activeVoiceId: voice,
    onChange: next => document.change({ text: next }),
    onRemoveVoice: () => clearVoice(document),
    onChipRemoved: id => id === voice && document.change({ voice: '' }),
  });
}
