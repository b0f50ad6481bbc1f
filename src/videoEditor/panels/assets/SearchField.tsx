/*
 * Wraps TextInput as a controlled field: the caller owns the text, typing and the clear icon both
 * report through onChange, the latter as an empty string, and the placeholder doubles as the
 * accessible name.
 */
import { Search } from 'lucide-react';
import { TextInput } from '../../ui/TextInput';
import styles from './assets.module.css';

interface SearchFieldProps {
  placeholder: string;
  value: string;
  onChange: (text: string) => void;
}

/** Fills what the other controls leave of a panel's header. */
export function SearchField({ placeholder, value, onChange }: SearchFieldProps) {
  return (
    <TextInput
      aria-label={placeholder}
      placeholder={placeholder}
      containerClassName={styles.search}
      icon={<Search aria-hidden />}
      value={value}
      showClearIcon
      onChange={event => onChange(event.target.value)}
      onClear={() => onChange('')}
    />
  );
}
