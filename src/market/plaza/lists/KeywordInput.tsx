import { useState } from 'react';
import { SearchInput } from '@/kit/controls/SearchInput';
import { isComposingKey } from '@/kit/keys';
import styles from './lists.module.css';

interface KeywordInputProps {
  value: string;
  onCommit(text: string): void;
  placeholder: string;
}

/** A search text that counts with Enter, or when the user leaves the field. */
export function KeywordInput({ value, onCommit, placeholder }: KeywordInputProps) {
  const [draft, setDraft] = useState({ text: value, given: value });
  // Somebody else has changed it, such as a topic that was clicked.
  if (draft.given !== value) setDraft({ text: value, given: value });
  const commit = (text = draft.text) => {
    if (text.trim() !== value.trim()) onCommit(text.trim());
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for its field's keys.
    <span
      className={styles.keyword}
      onBlur={() => commit()}
      onKeyDown={event => event.key === 'Enter' && !isComposingKey(event) && commit()}
    >
      <SearchInput
        size="sm"
        value={draft.text}
        placeholder={placeholder}
        onChange={text => setDraft({ text, given: value })}
        onClear={() => commit('')}
      />
    </span>
  );
}
