import { Eraser, Sparkles } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { limitedText } from '@/kit/controls/limitedText';
import { CharCounter, TextArea } from '@/kit/controls/TextArea';
import { Tooltip } from '@/kit/overlays/Tooltip';
import shared from '../../engines/engines.module.css';
import type { SpeechFailure } from '../../failure/records';
import { SpeechErrorPanel } from '../../failure/SpeechErrorPanel';
import { showSpeechPage } from '../../shell/navigation';
import { useSpeechDocument } from '../../stores/speechDocument';
import { TtsUndoButtons } from '../../undo/TtsUndoButtons';
import { useTtsUndoShortcuts } from '../../undo/useTtsUndoShortcuts';
import styles from '../voicePages.module.css';
import { designDocument } from './designVoice';
import { designPresets } from './presets';
import { usePreviewPolish } from './usePreviewPolish';
import { designLimits } from './voiceDesignRequest';

interface VoiceDesignFormProps {
  active: boolean;
  isCreating: boolean;
  onSubmit(): void;
  failure: SpeechFailure | null;
  /** Why no voice can be made now. */
  submitNotice?: string;
  extraFields?: ReactNode;
  footNote?: ReactNode;
}

interface PromptFieldProps {
  label: string;
  placeholder: string;
  value: string;
  max: number;
  clearLabel: string;
  onChange(text: string): void;
  /** Stands before the counter. */
  children?: ReactNode;
}

function PromptField({ label, placeholder, value, max, clearLabel, onChange, children }: PromptFieldProps) {
  return (
    <div className={styles.box}>
      <TextArea
        rows={3}
        aria-label={label}
        placeholder={placeholder}
        value={value}
        onChange={onChange}
        {...limitedText(value, max, onChange)}
      />
      <div className="cx-row cx-wrap">
        {children}
        <span className={shared.end} />
        <CharCounter count={[...value].length} max={max} />
        <IconButton
          size="sm"
          label={clearLabel}
          title={clearLabel}
          disabled={!value}
          onClick={() => onChange('')}
        >
          <Eraser />
        </IconButton>
      </div>
    </div>
  );
}

/** A voice in words, and what it is to say first. */
export function VoiceDesignForm(props: VoiceDesignFormProps) {
  const { active, isCreating, onSubmit, failure, submitNotice, extraFields, footNote } = props;
  const { voicePrompt, previewText } = useSpeechDocument(designDocument);
  const root = useRef<HTMLDivElement>(null);
  const { history } = designDocument;
  useTtsUndoShortcuts({ active, rootRef: root, history });
  const polish = usePreviewPolish();
  return (
    <div ref={root} className={styles.form}>
      <p className={styles.lead}>
        音色设计，可前往
        <button type="button" className={styles.link} onClick={() => showSpeechPage('library')}>
          音色库
        </button>
        查看历史已复刻音色
        <span className={shared.end} />
        <TtsUndoButtons history={history} />
      </p>
      <h3 className={styles.heading}>
        设计专属于你的<em>全新音色</em>
      </h3>
      <p className={styles.lead}>
        <span className={styles.step}>1</span>
        提示词
      </p>
      <PromptField
        label="提示词"
        placeholder="描述你想要生成的音色"
        value={voicePrompt}
        max={designLimits.prompt}
        clearLabel="清空提示词"
        onChange={text => designDocument.change({ voicePrompt: text })}
      >
        <Tooltip content="图生音色暂未开放，本轮先支持文字描述">
          <span className="cx-note">文生音色</span>
        </Tooltip>
        {designPresets.map(({ name, prompt, preview }) => (
          <Chip
            key={name}
            selected={voicePrompt === prompt}
            onSelect={() =>
              designDocument.step(`选用「${name}」`, () =>
                designDocument.change({ voicePrompt: prompt, previewText: preview }),
              )
            }
          >
            {name}
          </Chip>
        ))}
      </PromptField>
      <p className="cx-note">提示词可以描写：性别、年龄段、音色质感、性格、语速、使用场景。</p>
      <p className={styles.lead}>
        <span className={styles.step}>2</span>
        试听文本（可选）
        <span className={shared.end} />
        <Button
          variant="ghost"
          size="sm"
          iconLeft={<Sparkles size={14} />}
          loading={polish.isPolishing}
          disabled={!previewText.trim()}
          onClick={polish.start}
        >
          AI 润色
        </Button>
      </p>
      <PromptField
        label="试听文本"
        placeholder="输入想要试听的文本"
        value={previewText}
        max={designLimits.preview}
        clearLabel="清空试听文本"
        onChange={text => designDocument.change({ previewText: text })}
      />
      {extraFields}
      <SpeechErrorPanel failure={failure} onRetry={onSubmit} />
      <Button generates size="lg" loading={isCreating} disabled={Boolean(submitNotice)} onClick={onSubmit}>
        {isCreating ? '生成中...' : '生成音色'}
      </Button>
      {submitNotice && <p className="cx-note">{submitNotice}</p>}
      {footNote && <div className="cx-note">{footNote}</div>}
    </div>
  );
}
