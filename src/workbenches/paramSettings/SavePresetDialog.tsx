import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';

interface SavePresetDialogProps {
  /** Stores the preset, and answers whether that was possible. */
  onSave(name: string): boolean;
  onClose(): void;
}

export function SavePresetDialog({ onSave, onClose }: SavePresetDialogProps) {
  const [name, setName] = useState('');

  function save() {
    if (!name.trim()) return toast.warning('请输入预设名称');
    if (!onSave(name.trim())) return toast.error('保存失败');
    onClose();
    toast.success('预设已保存');
  }

  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        取消
      </Button>
      <Button onClick={save}>保存</Button>
    </>
  );
  return (
    <Modal open sub title="保存预设" width={360} footer={footer} onClose={onClose}>
      <TextField
        autoFocus
        aria-label="预设名称"
        placeholder="输入预设名称..."
        value={name}
        onChange={setName}
        onKeyDown={event => {
          if (event.key !== 'Enter' || isComposingKey(event)) return;
          // The focus returns to the button that opened the dialog, which this key would press again.
          event.preventDefault();
          save();
        }}
      />
    </Modal>
  );
}
