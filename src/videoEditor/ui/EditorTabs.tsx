import type { KeyboardEvent, ReactNode } from 'react';
import { classNames } from '@/kit/classNames';
import { neighbourByKey } from '@/kit/controls/neighbour';
import styles from './editorTabs.module.css';

export interface EditorTab<Value extends string> {
  value: Value;
  label: ReactNode;
  disabled?: boolean;
  /** Shown under the strip while the tab is chosen. */
  content?: ReactNode;
}

interface EditorTabsProps<Value extends string> {
  variant?: 'default' | 'underline';
  tabs: readonly EditorTab<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  /** The class of the strip. */
  className?: string;
  'aria-label'?: string;
}

export function EditorTabs<Value extends string>({
  variant = 'default',
  tabs,
  value,
  onChange,
  className,
  'aria-label': label,
}: EditorTabsProps<Value>) {
  const chosen = tabs.find(tab => tab.value === value);
  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    const next = neighbourByKey(
      tabs.filter(tab => !tab.disabled),
      chosen,
      event.key,
    );
    if (!next) return;
    event.preventDefault();
    event.stopPropagation();
    onChange(next.value);
    event.currentTarget.querySelectorAll('button')[tabs.indexOf(next)]?.focus();
  }
  return (
    <>
      <div
        role="tablist"
        aria-label={label}
        className={classNames(variant === 'underline' ? styles.underline : styles.compact, className)}
        onKeyDown={moveByKey}
      >
        {tabs.map(tab => (
          <button
            key={tab.value}
            type="button"
            role="tab"
            aria-selected={tab === chosen}
            tabIndex={tab === chosen ? 0 : -1}
            disabled={tab.disabled}
            className={styles.tab}
            onClick={() => onChange(tab.value)}
          >
            {tab.label}
          </button>
        ))}
      </div>
      {chosen?.content && (
        <div role="tabpanel" className={styles.content}>
          {chosen.content}
        </div>
      )}
    </>
  );
}
