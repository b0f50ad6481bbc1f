import type { KeyboardEvent } from 'react';
import { Chip } from '@/kit/controls/Chip';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { toolboxLimits } from '../toolboxMeta';
import styles from './dialogs.module.css';

interface TagInputProps {
  value: readonly string[];
  onChange(tags: string[]): void;
  /** The text that is typed and not yet a tag. */
  draft: string;
  onDraftChange(draft: string): void;
  suggestions: readonly string[];
}

const mostSuggestions = 6;

export function TagInput({ value, onChange, draft, onDraftChange, suggestions }: TagInputProps) {
  const typed = draft.trim();
  const isFull = value.length >= toolboxLimits.tags;
  const offered =
    typed && !isFull ? suggestions.filter(tag => tag.includes(typed) && !value.includes(tag)) : [];

  function add(tag: string) {
    if (tag && !value.includes(tag)) onChange([...value, tag]);
    onDraftChange('');
  }

  function onKeyDown(event: KeyboardEvent) {
    if (isComposingKey(event) || !['Enter', ',', '，'].includes(event.key)) return;
    event.preventDefault();
    add(typed);
  }

  return (
    <>
      <TextField
        aria-label="标签"
        value={draft}
        // An input method writes its comma without a key that says so.
        onChange={text => (text.endsWith('，') ? add(text.slice(0, -1).trim()) : onDraftChange(text))}
        onKeyDown={onKeyDown}
        maxLength={toolboxLimits.tag}
        disabled={isFull}
        placeholder={isFull ? `最多 ${toolboxLimits.tags} 个标签` : '输入标签后回车'}
      />
      {value.length + offered.length > 0 && (
        <div className={styles.row}>
          {value.map(tag => (
            <Chip key={tag} tone="brand" onRemove={() => onChange(value.filter(other => other !== tag))}>
              {tag}
            </Chip>
          ))}
          {offered.slice(0, mostSuggestions).map(tag => (
            <Chip key={tag} onSelect={() => add(tag)}>
              {tag}
            </Chip>
          ))}
        </div>
      )}
    </>
  );
}
