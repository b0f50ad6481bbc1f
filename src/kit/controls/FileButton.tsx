import { type ChangeEvent, useRef } from 'react';
import { Button, type ButtonProps } from './Button';

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  accept: string;
  multiple?: boolean;
  /** Called once for each file. */
  onChoose: (file: File) => void;
}

/** A button that lets the user choose a file. */
export function FileButton({ accept, multiple, onChoose, ...button }: FileButtonProps) {
  const picker = useRef<HTMLInputElement>(null);
  const take = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const files = [...(target.files ?? [])];
    // Emptied, so that the same file can be chosen again.
    target.value = '';
    for (const file of files) onChoose(file);
  };
  return (
    <>
      <Button variant="secondary" {...button} onClick={() => picker.current?.click()} />
      <input ref={picker} type="file" accept={accept} multiple={multiple} hidden onChange={take} />
    </>
  );
}
