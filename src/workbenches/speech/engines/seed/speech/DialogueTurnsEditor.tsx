import { Plus, Trash2 } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { TextArea } from '@/kit/controls/TextArea';
import { ScriptPreview } from '../../../script/ScriptPreview';
import { VoiceOrb } from '../../../script/VoiceTiles';
import { addTurns, type DialogueTurn, removeTurn, type Slot } from './document';
import styles from './seedSpeech.module.css';

interface DialogueTurnsEditorProps {
  turns: readonly DialogueTurn[];
  voices: Record<Slot, { id: string; name: string; avatar?: string } | undefined>;
  disabled: boolean;
  onChange(turns: readonly DialogueTurn[]): void;
  onPickVoice(slot: Slot): void;
}

/** Edits what two voices say in turn. */
export function DialogueTurnsEditor({
  turns,
  voices,
  disabled,
  onChange,
  onPickVoice,
}: DialogueTurnsEditorProps) {
  const write = (at: number, text: string) =>
    onChange(turns.map((turn, index) => (index === at ? { ...turn, text } : turn)));
  return (
    <div className={styles.turns}>
      <ScriptPreview />
      {turns.map(({ slot, text }, at) => {
        const voice = voices[slot];
        const label = `更换音色${slot}`;
        return (
          <div key={at} className={styles.turn} data-slot={slot}>
            <div className="cx-ends">
              <button
                type="button"
                className={styles.speaker}
                title={label}
                aria-label={label}
                disabled={disabled}
                onClick={() => onPickVoice(slot)}
              >
                <VoiceOrb {...(voice ?? { id: label, name: '?' })} />
                {voice?.name ?? `音色${slot}`}
              </button>
              {turns.length > 2 && (
                <IconButton
                  size="sm"
                  label={`删除第 ${at + 1} 轮`}
                  disabled={disabled}
                  onClick={() => onChange(removeTurn(turns, at))}
                >
                  <Trash2 />
                </IconButton>
              )}
            </div>
            <TextArea
              aria-label={`第 ${at + 1} 轮`}
              rows={2}
              value={text}
              disabled={disabled}
              placeholder="输入任何你想要转换成逼真语音的文本，或者点击下方的快捷文本…"
              onChange={next => write(at, next)}
            />
          </div>
        );
      })}
      <Button
        variant="ghost"
        size="sm"
        disabled={disabled}
        iconLeft={<Plus />}
        onClick={() => onChange(addTurns(turns))}
      >
        添加一轮对话
      </Button>
    </div>
  );
}
