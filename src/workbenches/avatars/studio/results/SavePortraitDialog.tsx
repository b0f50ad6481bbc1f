/*
 * Asks for a name and hands it to onSave, staying open with a message when that doesn't work. The
 * submit button lies in the modal's footer, outside the form, and is tied to it by the form's id,
 * so the button and Enter both lead to save. There the name is checked against the stored images
 * first, then onSave runs, and the dialog closes itself on success.
 */
import { type FormEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import { MediaTile } from '@/library/pane/MediaTile';
import { imageNameTaken, isImageNameTaken, maxNameLength } from '../../names';
import { readableFailure } from '../readableFailure';
import { useStudioImages } from '../services';
import styles from './results.module.css';

interface SavePortraitDialogProps {
  url: string;
  /** False when it can't be kept. */
  onSave(name: string): Promise<boolean>;
  onClose(): void;
}

/**
 * For an onSave that answers false, which doesn't say which of these reasons applied.
 */
const refused = '保存失败：名字无效、已达上限，或本机存储写入被拒绝。';

/** Keeps a portrait under a name. */
export function SavePortraitDialog({ url, onSave, onClose }: SavePortraitDialogProps) {
  // Follows the store, so the check for duplicates also sees images added while the dialog is
  // open.
  const images = useStudioImages();
  const [typed, setTyped] = useState('');
  const [error, setError] = useState('');
  const [isSaving, setSaving] = useState(false);
  // Blanks alone count as no name: "  " becomes "" and leaves the button disabled.
  const name = typed.trim();

  async function save(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // Repeats the button's condition in the handler, so a submit event during a save can't start a
    // second one.
    if (!name || isSaving) return;
    // Caught here, a duplicate gets its own message instead of the general refusal.
    if (isImageNameTaken(name, images)) return setError(imageNameTaken);
    setError('');
    setSaving(true);
    // Both outcomes become a string: '' for success, a message for false or for a rejection. The
    // await therefore doesn't throw on a rejected save, and the loading state is taken back below.
    const failure = await onSave(name).then(
      isSaved => (isSaved ? '' : refused),
      reason => `保存失败：${readableFailure(reason)}`,
    );
    setSaving(false);
    if (failure) setError(failure);
    else onClose();
  }

  return (
    <Modal
      open
      title="保存为人像图"
      width={420}
      initialFocus="input"
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button type="submit" form="save-portrait" loading={isSaving} disabled={!name || isSaving}>
            保存
          </Button>
        </>
      }
    >
      <form id="save-portrait" className={styles.save} onSubmit={event => void save(event)}>
        <span className={styles.thumbnail}>
          <MediaTile isPublic type="image" url={url} />
        </span>
        <div className="cx-stack cx-second">
          名字（必填）
          <TextField
            aria-label="人像图名字"
            placeholder="为你的人像图命名"
            maxLength={maxNameLength}
            value={typed}
            onChange={text => {
              // The message belongs to the name that was tried, so it goes as soon as the text
              // changes.
              setError('');
              setTyped(text);
            }}
            onKeyDown={event => {
              // The Enter that takes a word of the input method isn't meant for the form.
              if (event.key === 'Enter' && isComposingKey(event)) event.preventDefault();
            }}
          />
          {error && <span role="alert">{error}</span>}
        </div>
      </form>
    </Modal>
  );
}
