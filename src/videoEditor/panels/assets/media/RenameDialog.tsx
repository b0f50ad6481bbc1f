/*
 * A modal that asks for a new name, starting from the present one. The text is held here while it
 * is edited and leaves only through `onConfirm`, by button or Enter.
 */
import { useLayoutEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';
import { TextInput } from '../../../ui/TextInput';

interface RenameDialogProps {
  isOpen: boolean;
  onOpenChange: (isOpen: boolean) => void;
  /**
   * Gets the text as typed, not trimmed. Confirming doesn't close the dialog, so the owner has to
   * set `isOpen` to false.
   */
  onConfirm: (name: string) => void;
  /** The name as it is. */
  projectName: string;
  title?: string;
}

export function RenameDialog({
  isOpen,
  onOpenChange,
  onConfirm,
  projectName,
  title = '重命名项目',
}: RenameDialogProps) {
  const [name, setName] = useState(projectName);
  // The state outlives a closed dialog, so text from a cancelled edit would come back at the next
  // opening. A layout effect resets it before the browser paints, so the old text doesn't flash
  // up.
  useLayoutEffect(() => {
    if (isOpen) setName(projectName);
  }, [isOpen, projectName]);

  const close = () => onOpenChange(false);
  return (
    <Modal
      open={isOpen}
      onClose={close}
      title={title}
      width={380}
      initialFocus="input"
      footer={
        <>
          <Button variant="secondary" onClick={close}>
            取消
          </Button>
          <Button onClick={() => onConfirm(name)}>重命名</Button>
        </>
      }
    >
      <Field label="新名称">
        <TextInput
          size="md"
          placeholder="请输入新名称"
          value={name}
          onChange={event => setName(event.target.value)}
          onFocus={event => event.target.select()}
          onKeyDown={event => {
            // An Enter that belongs to an input method's composition, as when typing Chinese, must
            // not confirm a half-written name.
            if (event.key !== 'Enter' || isComposingKey(event)) return;
            event.preventDefault();
            onConfirm(name);
          }}
        />
      </Field>
    </Modal>
  );
}
