import { useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { useDraft } from '@/kit/drafts';
import { lendObjectUrl } from '@/storage/media/assetBytes';
import styles from './emotion.module.css';
import { type EmotionLibraryEntry, saveEmotionToLibrary } from './library';

interface EmotionAddFormProps {
  onCancel(): void;
  onSaved(entry: EmotionLibraryEntry): void;
}

export function EmotionAddForm({ onCancel, onSaved }: EmotionAddFormProps) {
  const [picture, setPicture] = useState<File>();
  const [{ label, text }, change, settle] = useDraft('emotion', { label: '', text: '' });
  const [isSaving, setSaving] = useState(false);
  const [shown, setShown] = useState<string>();
  useEffect(() => {
    if (!picture) return;
    const { url, revoke } = lendObjectUrl(picture);
    setShown(url);
    return revoke;
  }, [picture]);

  async function save() {
    if (!picture) {
      toast.error('请先选择一张表情图片');
      return;
    }
    setSaving(true);
    try {
      const entry = await saveEmotionToLibrary(picture, label, text);
      settle();
      onSaved(entry);
    } catch (error) {
      toast.failure('表情保存失败', error);
      setSaving(false);
    }
  }
  return (
    <section className={styles.form} aria-label="添加表情">
      <div className="cx-row">
        {shown && <img src={shown} alt="" />}
        <FileButton
          size="sm"
          accept="image/png,image/jpeg,image/webp"
          aria-label="选择表情图片"
          onChoose={setPicture}
        >
          {picture ? '换一张' : '选择图片'}
        </FileButton>
      </div>
      <TextField
        aria-label="表情标题"
        placeholder="表情标题，如「坏笑」"
        value={label}
        onChange={label => change({ label, text })}
      />
      <TextArea
        aria-label="表情描述"
        placeholder="描述眉毛方向、眼睑开合、视线与嘴角状态"
        rows={3}
        value={text}
        onChange={text => change({ label, text })}
      />
      <footer>
        <Button
          variant="ghost"
          size="sm"
          disabled={isSaving}
          onClick={() => {
            settle();
            onCancel();
          }}
        >
          取消
        </Button>
        <Button size="sm" disabled={isSaving} onClick={save}>
          {isSaving ? '保存中…' : '保存'}
        </Button>
      </footer>
    </section>
  );
}
