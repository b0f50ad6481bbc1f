import { Check, Copy } from 'lucide-react';
import { copyText, useCopyButton } from '../actions/useCopyButton';
import styles from './markdown.module.css';

/** Names the language of a piece of code and copies it. */
export function CodeBlockHeader({ language, code }: { language: string; code: string }) {
  const { isCopied, onClick } = useCopyButton(() => copyText(code));
  return (
    <header className={styles.codeHeader}>
      <span>{language || 'text'}</span>
      <button type="button" title="复制代码" onClick={onClick}>
        {isCopied ? <Check size={12} aria-hidden /> : <Copy size={12} aria-hidden />}
        {isCopied ? '已复制' : '复制'}
      </button>
    </header>
  );
}
