import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { Select } from '@/kit/overlays/Select';
import { SpeechSliders } from './SpeechSliders';
import { type SsmlEffect, type SsmlParams, takesEffectValue } from './ssml';
import styles from './ssml.module.css';
import { TagDialog, type TagTool } from './TagDialog';

const effects: readonly { value: SsmlEffect | ''; label: string }[] = [
  { value: '', label: '无音效' },
  { value: 'robot', label: '机器人' },
  { value: 'lolita', label: '萝莉' },
  { value: 'lowpass', label: '低通' },
  { value: 'echo', label: '回声' },
  { value: 'eq', label: '均衡器（高级）' },
  { value: 'lpfilter', label: '低通滤波器（高级）' },
  { value: 'hpfilter', label: '高通滤波器（高级）' },
];

const tools: readonly { tool: TagTool; label: string; needsText?: boolean }[] = [
  { tool: 'break', label: '停顿' },
  { tool: 'sub', label: '替换', needsText: true },
  { tool: 'phoneme', label: '发音', needsText: true },
  { tool: 'soundEvent', label: '音效' },
];

interface SsmlPanelProps {
  params: SsmlParams;
  onChange(params: SsmlParams): void;
  /** Takes the place of the selection, as it is or was. */
  onInsertText(tag: string): void;
  selectedText: string;
  disabled?: boolean;
}

/** How a script in SSML mode is spoken, and what marks single words of it. */
export function SsmlPanel({ params, onChange, onInsertText, selectedText, disabled }: SsmlPanelProps) {
  const { rate = 1, pitch = 1, volume = 50, effect = '', effectValue = '' } = params;
  const [tool, setTool] = useState<TagTool>();
  return (
    <div className={`cx-column cx-frame ${styles.panel}`}>
      <section>
        <h4>基础参数</h4>
        <div className={styles.sliders}>
          <SpeechSliders
            rate={rate}
            pitch={pitch}
            volume={volume}
            disabled={disabled}
            volumeKind="ssml"
            onChange={change => onChange({ ...params, ...change })}
          />
        </div>
      </section>
      <section>
        <h4>音效</h4>
        <div className="cx-row cx-wrap">
          <Select
            aria-label="音效"
            value={effect}
            options={effects}
            disabled={disabled}
            onChange={next => onChange({ ...params, effect: next || undefined })}
          />
          {takesEffectValue(params.effect) && (
            <TextField
              value={effectValue}
              disabled={disabled}
              aria-label="音效参数"
              placeholder={effect === 'eq' ? '8个增益值（空格分隔）' : '频率值（整数）'}
              onChange={value => onChange({ ...params, effectValue: value })}
            />
          )}
        </div>
      </section>
      <section>
        <h4>文本标记</h4>
        <div className="cx-row cx-wrap">
          {tools.map(({ tool: id, label, needsText }) => (
            <Button
              key={id}
              variant="secondary"
              size="sm"
              disabled={disabled || (needsText && !selectedText)}
              onClick={() => setTool(id)}
            >
              {label}
            </Button>
          ))}
          <span className="cx-note">选中文本后点击对应按钮即可添加标记</span>
        </div>
      </section>
      <TagDialog
        tool={tool}
        selectedText={selectedText}
        onClose={() => setTool(undefined)}
        onInsert={onInsertText}
      />
    </div>
  );
}
