/*
 * Asks for a new project's name and hands it on, trimmed, at the button or Enter. The component
 * can stay mounted while closed, so the field is emptied at each opening rather than by a fresh
 * mount.
 */
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { CharCounter } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { GlobalModal } from '@/kit/dialogs/GlobalModal';
import { isComposingKey } from '@/kit/keys';
import { defaultProjectName } from '@/projects/names';
import styles from './home.module.css';
import { longestProjectName } from './projects/ProjectItem';

interface NewProjectDialogProps {
  open: boolean;
  onClose: () => void;
  /** An empty name gives the project a default one. */
  onCreate: (name: string) => void;
}

export function NewProjectDialog({ open, onClose, onCreate }: NewProjectDialogProps) {
  const [name, setName] = useState('');
  const [wasOpen, setWasOpen] = useState(open);
  // Setting state during render makes React render again before anything old is shown. Updating
  // wasOpen ends the repetition; without it this branch would run forever. Closing leaves the name
  // alone, so the text doesn't vanish while the dialog leaves.
  if (open !== wasOpen) {
    setWasOpen(open);
    if (open) setName('');
  }
  const create = () => {
    // While the dialog leaves, the second press of a double click still reaches it.
    if (!open) return;
    onClose();
    // A name of blanks alone arrives as an empty one.
    onCreate(name.trim());
  };
  return (
    <GlobalModal
      open={open}
      onClose={onClose}
      title="创建新项目"
      width={400}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <Button onClick={create}>创建</Button>
        </>
      }
    >
      <Field label="项目名称">
        <TextField
          value={name}
          onChange={setName}
          placeholder={defaultProjectName('', Date.now())}
          maxLength={longestProjectName}
          suffix={<CharCounter count={name.length} max={longestProjectName} />}
          onKeyDown={event => {
            // An Enter that confirms an input method's suggestion belongs to the text and must not
            // create the project.
            if (event.key === 'Enter' && !isComposingKey(event)) create();
          }}
        />
      </Field>
      <p className={styles.hint}>稍后可在项目卡上重命名</p>
    </GlobalModal>
  );
}
