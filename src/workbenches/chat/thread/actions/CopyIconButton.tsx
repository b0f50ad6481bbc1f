import { Check, Copy } from 'lucide-react';
import { ActionButton } from './ActionButton';
import { useCopyButton } from './useCopyButton';

/** `onCopy` copies the text and answers whether that has worked. */
export function CopyIconButton({ onCopy }: { onCopy(): Promise<boolean> }) {
  const { isCopied, onClick } = useCopyButton(onCopy);
  return (
    <ActionButton label={isCopied ? '已复制' : '复制'} onClick={onClick}>
      {isCopied ? <Check size={14} /> : <Copy size={14} />}
    </ActionButton>
  );
}
