/*
 * Lets the user type an instruction or take a ready-made one from a row of chips. The instruction
 * itself belongs to the caller. The only local state is the text of the chip under the pointer,
 * shown as the placeholder and therefore visible only while the field is empty.
 */
import { useState } from 'react';
import { Chip } from '@/kit/controls/Chip';
import { TextArea } from '@/kit/controls/TextArea';
import styles from './engines.module.css';

const usualPlaceholder = '用一句话说明怎么说，例如：用温柔的语气慢慢地说';

/**
 * Labels serve as React keys and must differ. A chip looks selected only while the field equals
 * its text exactly, so one more typed character deselects it.
 */
const quickInstructions = [
  { label: '温柔', text: '用温柔、亲切的语气说，语速稍慢。' },
  { label: '开心', text: '用开心、活泼的语气说，带着笑意。' },
  { label: '悲伤', text: '用低沉、悲伤的语气说，声音略带颤抖。' },
  { label: '愤怒', text: '用愤怒的语气说，语速快，重音明显。' },
  { label: '新闻播报', text: '用新闻播音员的语气说，沉稳、清晰、有力。' },
  { label: '讲故事', text: '用讲睡前故事的语气说，抑扬顿挫。' },
  { label: '四川话', text: '用四川话说。' },
  { label: '粤语', text: '用粤语说。' },
];

interface SpeechInstructionInputProps {
  value: string;
  onChange(instruction: string): void;
  disabled?: boolean;
}

/** How the voice is to say the script. */
export function SpeechInstructionInput({ value, onChange, disabled = false }: SpeechInstructionInputProps) {
  const [hovered, setHovered] = useState<string>();
  // Drops the preview too, so a field emptied later shows the usual placeholder.
  function choose(text: string) {
    onChange(text);
    setHovered(undefined);
  }
  // A chip that the pointer leaves clears the preview only if it is still its own, so it can't
  // wipe what the next chip has just set.
  return (
    <div className={styles.field}>
      <TextArea
        aria-label="语音指令"
        rows={2}
        value={value}
        disabled={disabled}
        placeholder={hovered ?? usualPlaceholder}
        onChange={onChange}
      />
      <div className="cx-row cx-wrap">
        {quickInstructions.map(({ label, text }) => (
          <span
            key={label}
            onPointerEnter={() => setHovered(text)}
            onPointerLeave={() => setHovered(shown => (shown === text ? undefined : shown))}
          >
            <Chip selected={value === text} disabled={disabled} onSelect={() => choose(text)}>
              {label}
            </Chip>
          </span>
        ))}
      </div>
    </div>
  );
}
