import { Check, Copy } from 'lucide-react';
import { ActionButton } from './ActionButton';
import { useCopyButton } from './useCopyButton';

interface CopyIconButtonProps {
  label: string;
  className?: string;
  /** Copies the text and answers whether that has worked. */
  onCopy(): Promise<boolean>;
}

export function CopyIconButton({ label, className, onCopy }: CopyIconButtonProps) {
  const { isCopied, onClick } = useCopyButton(onCopy);
  return (
    <ActionButton label={isCopied ? '已复制' : label} className={className} onClick={onClick}>
      {isCopied ? <Check size={14} /> : <Copy size={14} />}
    </ActionButton>
  );
}
