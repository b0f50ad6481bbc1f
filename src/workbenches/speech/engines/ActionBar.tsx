import { AudioLines } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { Button } from '@/kit/controls/Button';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { plainScript } from '../script/plainScript';
import { ScriptTextImport } from '../script/ScriptTextImport';
import type { SpeechDocument } from '../stores/speechDocument';
import styles from './engines.module.css';
import type { ShownVoiceDocument } from './voiceChoice';

interface ActionBarProps {
  /** Missing for a script that isn't one text: no file can replace it. */
  document?: Pick<SpeechDocument<{ text: string }>, 'change' | 'step'>;
  text: string;
  max: number;
  isGenerating: boolean;
  canGenerate: boolean;
  /** What the order lacks, for the user. */
  lacks?: string;
  label?: string;
  price?: ReactNode;
  onGenerate(): void;
  children?: ReactNode;
}

/** Offers what can be done with the script of a page. */
export function ActionBar({
  document,
  text,
  max,
  isGenerating,
  canGenerate,
  lacks,
  ...props
}: ActionBarProps) {
  return (
    <div className={styles.row}>
      {props.children}
      {document && (
        <ScriptTextImport
          text={text}
          maxLen={max}
          isGenerating={isGenerating}
          applyText={next =>
            document.step(next ? '导入文本' : '清空文本', () => document.change({ text: next }))
          }
        />
      )}
      <span className={styles.end} />
      {props.price}
      <Tooltip content={lacks}>
        <span>
          <Button
            iconLeft={<AudioLines />}
            loading={isGenerating}
            disabled={!canGenerate}
            onClick={props.onGenerate}
          >
            {props.label ?? '生成语音'}
          </Button>
        </span>
      </Tooltip>
    </div>
  );
}

interface OneVoiceActionsProps extends Omit<ActionBarProps, 'document' | 'text' | 'canGenerate' | 'lacks'> {
  document: ShownVoiceDocument;
}

/** The bar of a page on which one voice speaks. With every key only the bar is drawn anew, and not the page. */
export function OneVoiceActions({ document, ...bar }: OneVoiceActionsProps) {
  const { text, voice } = useStore(document.store);
  const missing = [plainScript(text).trim() === '' && '输入文本', voice === '' && '选择音色'].filter(Boolean);
  const lacks = missing.length > 0 ? `请${missing.join('并')}` : undefined;
  return (
    <ActionBar
      {...bar}
      document={document}
      text={text}
      canGenerate={!bar.isGenerating && !lacks}
      lacks={lacks}
    />
  );
}
