import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { neighbourByKey } from './neighbour';
import './tabs.css';

export interface Tab<Value extends string = string> {
  value: Value;
  label: string;
  badge?: number;
  disabled?: boolean;
  testId?: string;
}

export interface TabsProps<Value extends string = string> {
  value: Value;
  tabs: readonly Tab<Value>[];
  onChange: (value: Value) => void;
  'aria-label'?: string;
}

/** Puts the ink bar under the selected tab. */
function placeInk(list: HTMLElement | null) {
  const tab = list?.querySelector<HTMLElement>('[aria-selected=true]');
  list?.style.setProperty('--ink-left', `${tab?.offsetLeft ?? 0}px`);
  list?.style.setProperty('--ink-width', `${tab?.offsetWidth ?? 0}px`);
}

export function Tabs<Value extends string>({ value, tabs, onChange, ...rest }: TabsProps<Value>) {
  const listRef = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => placeInk(listRef.current));
  useEffect(() => {
    const list = listRef.current;
    if (!list) return;
    const observer = new ResizeObserver(() => placeInk(list));
    observer.observe(list);
    return () => observer.disconnect();
  }, []);

  const moveByKey = (event: KeyboardEvent<HTMLElement>, from: Tab<Value>) => {
    const enabled = tabs.filter(tab => !tab.disabled);
    const next = neighbourByKey(enabled, from, event.key);
    if (!next) return;
    event.preventDefault();
    onChange(next.value);
    const button = listRef.current?.children[tabs.indexOf(next)];
    if (button instanceof HTMLElement) button.focus();
  };
  return (
    <div {...rest} ref={listRef} role="tablist" className="cx-tab-list">
      {tabs.map(tab => {
        const isSelected = tab.value === value;
        return (
          <button
            key={tab.value}
            type="button"
            role="tab"
            aria-selected={isSelected}
            tabIndex={isSelected ? 0 : -1}
            disabled={tab.disabled}
            data-testid={tab.testId}
            className={isSelected ? 'cx-tab on' : 'cx-tab'}
            onClick={() => onChange(tab.value)}
            onKeyDown={event => moveByKey(event, tab)}
          >
            {tab.label}
            {tab.badge !== undefined && (
              <span className="cx-tab-badge">{tab.badge > 99 ? '99+' : tab.badge}</span>
            )}
          </button>
        );
      })}
    </div>
  );
}
