import { useState } from 'react';
import { Chip } from '@/kit/controls/Chip';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import styles from '../engines.module.css';
import {
  CLONED_VOICE_INSTRUCTIONS,
  dialectInstruction,
  hasSystemInstruct,
  INSTRUCT_EMOTIONS,
  type InstructChoice,
  type InstructMode,
  knownChoice,
  PLUS_DIALECTS,
  systemInstructConfig,
} from './instructions';

interface InstructPanelProps {
  voiceId: string;
  currentInstruction: string;
  onInstructionChange(instruction: string): void;
}

interface InstructPanelSwitchProps extends InstructPanelProps {
  isCloneVoice: boolean;
  modelType: 'flash' | 'plus';
  choice: InstructChoice;
  onChoose(choice: InstructChoice): void;
}

/** Builds the instruction that the voice understands: each kind of voice knows other ones. */
export function InstructPanelSwitch({
  isCloneVoice,
  modelType,
  choice,
  onChoose,
  ...panel
}: InstructPanelSwitchProps) {
  const { voiceId, currentInstruction } = panel;
  if (!voiceId || !(isCloneVoice || hasSystemInstruct(voiceId))) return null;
  const ClonePanel = modelType === 'plus' ? DialectInstructPanel : ClonedVoiceInstructPanel;
  return (
    <section className={`tts-instruct ${styles.box}`} aria-label="Instruct">
      {isCloneVoice ? (
        <ClonePanel key={voiceId} {...panel} />
      ) : (
        <SystemVoiceInstructPanel
          voiceId={voiceId}
          choice={knownChoice(voiceId, choice)}
          onChoose={onChoose}
        />
      )}
      {currentInstruction && <p className="cx-note">生成的指令：{currentInstruction}</p>}
    </section>
  );
}

function ChipRow({
  label,
  options,
  value,
  onChoose,
}: {
  label: string;
  options: readonly { value: string; label: string; title?: string }[];
  value: string;
  onChoose(value: string): void;
}) {
  return (
    <div className="cx-row cx-wrap">
      <span className="cx-note">{label}</span>
      {options.map(option => (
        <span key={option.value} title={option.title}>
          <Chip selected={option.value === value} onSelect={() => onChoose(option.value)}>
            {option.label}
          </Chip>
        </span>
      ))}
    </div>
  );
}

const named = (names: readonly string[] = []) => names.map(name => ({ value: name, label: name }));

function SystemVoiceInstructPanel({
  voiceId,
  choice,
  onChoose,
}: {
  voiceId: string;
  choice: InstructChoice;
  onChoose(choice: InstructChoice): void;
}) {
  const config = systemInstructConfig[voiceId];
  if (!config) return null;
  const change = (part: Partial<InstructChoice>) => onChoose({ ...choice, ...part });
  const rows = [
    { mode: 'sceneAndEmotion', key: 'scene', label: '场景', names: config.scenes },
    { mode: 'roleAndEmotion', key: 'role', label: '角色', names: config.roles },
    { mode: 'identityAndEmotion', key: 'identity', label: '身份', names: config.identities },
  ] as const;
  const row = rows.find(({ mode, names }) => mode === choice.mode && names);
  return (
    <>
      <strong>Instruct 控制</strong>
      <div className="cx-row cx-wrap">
        <span className="cx-note">模式</span>
        <SegmentedControl
          size="sm"
          aria-label="Instruct 模式"
          value={choice.mode}
          options={Object.entries(config.options).map(([value, { label }]) => ({
            value: value as InstructMode,
            label,
          }))}
          onChange={mode => change({ mode })}
        />
      </div>
      <ChipRow
        label="情感"
        options={INSTRUCT_EMOTIONS}
        value={choice.emotion}
        onChoose={emotion => change({ emotion })}
      />
      {row && (
        <ChipRow
          label={row.label}
          options={named(row.names)}
          value={choice[row.key]}
          onChoose={name => change({ [row.key]: name })}
        />
      )}
    </>
  );
}

function ClonedVoiceInstructPanel({ currentInstruction, onInstructionChange }: InstructPanelProps) {
  const [category, setCategory] = useState(CLONED_VOICE_INSTRUCTIONS[0]?.category ?? '');
  const current = CLONED_VOICE_INSTRUCTIONS.find(one => one.category === category);
  return (
    <>
      <strong>复刻音色 Instruct</strong>
      <p className="cx-note">复刻音色使用固定预设指令，不支持自定义</p>
      <ChipRow
        label="类别"
        options={named(CLONED_VOICE_INSTRUCTIONS.map(one => one.category))}
        value={category}
        onChoose={setCategory}
      />
      <ChipRow
        label="指令"
        options={(current?.instructions ?? []).map(({ label, template }) => ({
          value: template,
          label,
          title: template,
        }))}
        value={currentInstruction}
        onChoose={template => onInstructionChange(template === currentInstruction ? '' : template)}
      />
    </>
  );
}

function DialectInstructPanel({ currentInstruction, onInstructionChange }: InstructPanelProps) {
  const options = [
    { value: '', label: '不使用方言' },
    ...PLUS_DIALECTS.map(dialect => ({ value: dialectInstruction(dialect), label: dialect })),
  ];
  return (
    <>
      <strong>V3 Plus 方言控制</strong>
      <p className="cx-note">V3 Plus 仅支持方言控制，不支持情感等其他指令</p>
      <div className="cx-row cx-wrap">
        <span>选择方言（可选）</span>
        <Select
          aria-label="选择方言（可选）"
          value={currentInstruction}
          options={options}
          onChange={onInstructionChange}
        />
      </div>
      <p className="cx-note">选择后将自动生成方言指令</p>
    </>
  );
}
