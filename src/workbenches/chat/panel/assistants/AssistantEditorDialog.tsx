import { ImagePlus, Image as PictureIcon } from 'lucide-react';
import { useState } from 'react';
import { errorMessage } from '@/common/errors';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { Modal } from '@/kit/overlays/Modal';
import type { ChatAssistant } from '@/storage/conversations/records';
import { imageToIconDataUrl } from '../../conversation/assistantIcon';
import { AssistantIcon } from '../../thread/AssistantIcon';
import styles from './editor.module.css';

const isPicture = (icon: string) => icon.startsWith('data:');

interface IconFieldProps {
  icon: string;
  onChange(icon: string): void;
}

/** Chooses an icon: a picture, or one or two characters. */
function IconField({ icon, onChange }: IconFieldProps) {
  const [isMaking, setMaking] = useState(false);
  const [problem, setProblem] = useState('');
  const [isTyped, setTyped] = useState(false);

  async function take([file]: [File, ...File[]]) {
    setMaking(true);
    try {
      onChange(await imageToIconDataUrl(file));
    } catch (error) {
      setProblem(errorMessage(error, '图片处理失败'));
    } finally {
      setMaking(false);
    }
  }
  return (
    <Field label="图标" isGroup>
      <div className={`cx-row ${styles.icon}`}>
        <button
          type="button"
          className={styles.tile}
          aria-label="上传图标图片"
          title="点击上传图片"
          disabled={isMaking}
          onClick={() => {
            setProblem('');
            chooseFiles('image/*', take);
          }}
        >
          {icon ? <AssistantIcon icon={icon} /> : <PictureIcon />}
          <ImagePlus aria-hidden />
        </button>
        <Button size="sm" variant="secondary" onClick={() => setTyped(!isTyped)}>
          {isTyped ? '收起文字' : '用文字/emoji'}
        </Button>
        {isTyped && (
          <TextField
            aria-label="助手图标文字"
            placeholder="🙂"
            maxLength={2}
            value={isPicture(icon) ? '' : icon}
            onChange={onChange}
          />
        )}
      </div>
      {problem && (
        <p role="alert" className={styles.problem}>
          {problem}
        </p>
      )}
    </Field>
  );
}

interface AssistantEditorDialogProps {
  assistant: ChatAssistant;
  isNew: boolean;
  onSave(assistant: ChatAssistant): void;
  onClose(): void;
}

/** Creates or changes an assistant of the user's own. */
export function AssistantEditorDialog({ assistant, isNew, onSave, onClose }: AssistantEditorDialogProps) {
  const [draft, setDraft] = useState(assistant);
  const bind = (field: 'name' | 'description' | 'systemPrompt') => ({
    value: draft[field],
    onChange: (value: string) => setDraft({ ...draft, [field]: value }),
  });
  const footer = (
    <>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button
        disabled={!draft.name || !draft.systemPrompt}
        onClick={() => {
          onSave(draft);
          onClose();
        }}
      >
        保存
      </Button>
    </>
  );
  return (
    <Modal open width={460} title={isNew ? '新建助手' : '编辑助手'} footer={footer} onClose={onClose}>
      <div className="cx-stack cx-apart">
        <IconField icon={draft.icon} onChange={icon => setDraft(now => ({ ...now, icon }))} />
        <Field label="名称">
          <TextField {...bind('name')} placeholder="助手名称" />
        </Field>
        <Field label="描述">
          <TextField {...bind('description')} placeholder="简短描述" />
        </Field>
        <Field label="系统提示词">
          <TextArea {...bind('systemPrompt')} rows={4} placeholder="输入系统提示词…" />
        </Field>
      </div>
    </Modal>
  );
}
