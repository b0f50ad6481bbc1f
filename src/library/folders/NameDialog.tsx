import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { CharCounter } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { Modal } from '@/kit/overlays/Modal';

interface NameDialogProps {
  title: string;
  label: string;
  placeholder: string;
  maxLength: number;
  initialValue?: string;
  /** Gets the trimmed name. The dialog stays until its owner takes it away. */
  onConfirm(name: string): void;
  onClose(): void;
}

export function NameDialog({
  title,
  label,
  initialValue = '',
  onConfirm,
  onClose,
  ...field
}: NameDialogProps) {
  const [text, setText] = useState(initialValue);
  const name = text.trim();
  const isValid = name.length > 0 && name.length <= field.maxLength;
  const footer = (
    <>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button variant="primary" disabled={!isValid} onClick={() => onConfirm(name)}>
        保存
      </Button>
    </>
  );
  return (
    <Modal open sub width={400} title={title} footer={footer} onClose={onClose}>
      <Field
        label={
          <>
            <b aria-hidden>*</b> {label}
          </>
        }
      >
        <TextField
          {...field}
          required
          value={text}
          onChange={setText}
          onFocus={({ target }) => text === initialValue && target.select()}
          suffix={<CharCounter count={text.length} max={field.maxLength} />}
          onKeyDown={event => {
            if (event.key !== 'Enter' || isComposingKey(event) || !isValid) return;
            // Else the same press would click the button that gets the focus back.
            event.preventDefault();
            onConfirm(name);
          }}
        />
      </Field>
    </Modal>
  );
}
