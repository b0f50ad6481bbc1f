import { chooseFiles } from '../chooseFiles';
import { Button, type ButtonProps } from './Button';

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  accept: string;
  multiple?: boolean;
  /** Called once for each file. */
  onChoose: (file: File) => void;
}

/** A button that lets the user choose a file. */
export function FileButton({ accept, multiple, onChoose, ...button }: FileButtonProps) {
  const take = (files: readonly File[]) => {
    for (const file of files) onChoose(file);
  };
  return <Button variant="secondary" {...button} onClick={() => chooseFiles(accept, take, { multiple })} />;
}
