import { type ReactNode, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Chip } from '@/kit/controls/Chip';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextField } from '@/kit/controls/TextField';
import { Modal } from '@/kit/overlays/Modal';
import { plainScript } from '../plainScript';
import { breakTag, phonemeTag, soundEventTag, subTag } from './ssml';
import styles from './ssml.module.css';

export type TagTool = 'break' | 'sub' | 'phoneme' | 'soundEvent';

const pauses = [
  { time: '200ms', label: '短停 (200ms)' },
  { time: '500ms', label: '中停 (500ms)' },
  { time: '1s', label: '长停 (1s)' },
  { time: '2s', label: '超长停 (2s)' },
];

const alphabets = {
  py: { label: '拼音', field: '拼音（空格分隔）', placeholder: '如：dian3 dang4 hang2' },
  cmu: { label: '音标', field: '音标（CMU格式）', placeholder: '如：S AY N' },
};
type Alphabet = keyof typeof alphabets;

/** The fields of the dialogs. They keep what the user has typed, also after a dialog was cancelled. */
const untyped = { sub: '', phoneme: '', soundEvent: '' };

interface TagDialogProps {
  /** The dialog that is open. */
  tool: TagTool | undefined;
  /** The selection as it stands in the script. */
  selectedText: string;
  onClose(): void;
  onInsert(tag: string): void;
}

/** Asks for what a tag says, and hands over what takes the selection's place: the words with their tag. */
export function TagDialog({ tool, selectedText, onClose, onInsert }: TagDialogProps) {
  const [time, setTime] = useState('500ms');
  const [alphabet, setAlphabet] = useState<Alphabet>('py');
  const [typed, setTyped] = useState(untyped);
  // The dialog keeps its content while it fades out.
  const [shown, setShown] = useState<TagTool>('break');
  if (tool && tool !== shown) setShown(tool);

  const field = (name: keyof typeof untyped, label: string, placeholder: string) => (
    <div className={styles.field}>
      {label}
      <TextField
        aria-label={label.replace('：', '')}
        value={typed[name]}
        placeholder={placeholder}
        onChange={text => setTyped({ ...typed, [name]: text })}
      />
    </div>
  );
  const original = (
    <p className={styles.field}>
      原文本：<span>“{plainScript(selectedText)}”</span>
    </p>
  );
  const { label: _, ...words } = alphabets[alphabet];
  const dialogs: Record<TagTool, { title: string; confirm: string; tag(): string; content: ReactNode }> = {
    break: {
      title: '添加停顿',
      confirm: '插入',
      tag: () => selectedText + breakTag(time),
      content: (
        <div className="cx-row cx-wrap">
          {pauses.map(pause => (
            <Chip key={pause.time} selected={pause.time === time} onSelect={() => setTime(pause.time)}>
              {pause.label}
            </Chip>
          ))}
        </div>
      ),
    },
    sub: {
      title: '替换文本',
      confirm: '应用',
      tag: () => subTag(typed.sub, selectedText),
      content: (
        <>
          {original}
          {field('sub', '替换为：', '输入替换后的文本')}
        </>
      ),
    },
    phoneme: {
      title: '设置发音',
      confirm: '应用',
      tag: () => phonemeTag(alphabet, typed.phoneme, selectedText),
      content: (
        <>
          {original}
          <div className={styles.field}>
            发音类型：
            <SegmentedControl
              aria-label="发音类型"
              value={alphabet}
              options={(Object.keys(alphabets) as Alphabet[]).map(value => ({
                value,
                label: alphabets[value].label,
              }))}
              onChange={setAlphabet}
            />
          </div>
          {field('phoneme', words.field, words.placeholder)}
        </>
      ),
    },
    soundEvent: {
      title: '插入音效',
      confirm: '插入',
      tag: () => selectedText + soundEventTag(typed.soundEvent.trim()),
      content: (
        <>
          {field('soundEvent', '音效文件 URL：', '输入 OSS 音频文件 URL')}
          <p className="cx-note">要求：16kHz、单声道、WAV格式、不超过2MB</p>
        </>
      ),
    },
  };
  const { title, confirm, tag, content } = dialogs[shown];
  const isEmpty = shown !== 'break' && !typed[shown].trim();

  function insert() {
    onClose();
    onInsert(tag());
    if (shown !== 'break') setTyped({ ...typed, [shown]: '' });
  }

  return (
    <Modal
      sub
      open={tool !== undefined}
      width={360}
      title={title}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button disabled={isEmpty} onClick={insert}>
            {confirm}
          </Button>
        </>
      }
    >
      {content}
    </Modal>
  );
}
