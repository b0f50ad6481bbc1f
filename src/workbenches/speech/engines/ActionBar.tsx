import { AudioLines } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from '@/kit/controls/Button';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { ScriptTextImport } from '../script/ScriptTextImport';
import type { SpeechDocument } from '../stores/speechDocument';
import styles from './engines.module.css';

interface ActionBarProps {
  /** Missing for a script that isn't one text: no file can replace it. */
  document?: Pick<SpeechDocument<{ text: string }>, 'change' | 'step'>;
  text: string;
  max: number;
  isGenerating: boolean;
  /** What the user has yet to do before the order. */
  lacks: readonly (string | false)[];
  label?: string;
  price?: ReactNode;
  onGenerate(): void;
  children?: ReactNode;
}

/** Offers what can be done with the script of a page. */
export function ActionBar({ document, text, max, isGenerating, lacks, ...props }: ActionBarProps) {
  const missing = lacks.filter(Boolean).join('并');
  return (
    <div className="cx-row cx-wrap">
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
      <span className={`cx-row cx-wrap ${styles.end}`}>
        {props.price}
        <Tooltip content={missing && `请${missing}`}>
          <span>
            <Button
              generates
              iconLeft={<AudioLines />}
              loading={isGenerating}
              disabled={isGenerating || missing !== ''}
              onClick={props.onGenerate}
            >
              {props.label ?? '生成语音'}
            </Button>
          </span>
        </Tooltip>
      </span>
    </div>
  );
}
