import type { ReactNode } from 'react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { type Tab, Tabs, type TabsProps } from '@/kit/controls/Tabs';
import styles from './editorTabs.module.css';

interface EditorTabsProps<Value extends string> extends TabsProps<Value> {
  /** "underline" spans the panel; the other is small, for a header. */
  variant?: 'default' | 'underline';
  /** The content is shown under the strip while its tab is chosen. */
  tabs: readonly (Tab<Value> & { content?: ReactNode })[];
}

export function EditorTabs<Value extends string>({ variant, tabs, ...choice }: EditorTabsProps<Value>) {
  const content = tabs.find(tab => tab.value === choice.value)?.content;
  if (variant !== 'underline') return <SegmentedControl {...choice} size="sm" options={tabs} />;
  return (
    <>
      <div className={styles.strip}>
        <Tabs {...choice} tabs={tabs} />
      </div>
      {content && <div role="tabpanel">{content}</div>}
    </>
  );
}
