import { AudioLines } from 'lucide-react';
import type { ReactNode } from 'react';
import { type StoreApi, useStore } from 'zustand';
import { Button } from '@/kit/controls/Button';
import { plainScript } from '../script/plainScript';
import { ScriptTextImport } from '../script/ScriptTextImport';
import type { SpeechDocument } from '../stores/speechDocument';
import styles from './engines.module.css';

interface SpokenScript {
  text: string;
  voice: string;
}

interface ActionBarProps {
  document: Pick<SpeechDocument<SpokenScript>, 'change' | 'step'> & {
    store: Pick<StoreApi<SpokenScript>, 'getState' | 'getInitialState' | 'subscribe'>;
  };
  max: number;
  isGenerating: boolean;
  onGenerate(): void;
  children?: ReactNode;
}

/** What can be done with a script in which one voice speaks. */
export function ActionBar({ document, max, isGenerating, onGenerate, children }: ActionBarProps) {
  const { text, voice } = useStore(document.store);
  return (
    <div className={styles.row}>
      {children}
      <ScriptTextImport
        text={text}
        maxLen={max}
        isGenerating={isGenerating}
        applyText={next =>
          document.step(next ? '导入文本' : '清空文本', () => document.change({ text: next }))
        }
      />
      <span className={styles.end} />
      <Button
        iconLeft={<AudioLines />}
        loading={isGenerating}
        disabled={isGenerating || !voice || !plainScript(text).trim()}
        onClick={onGenerate}
      >
        生成语音
      </Button>
    </div>
  );
}
