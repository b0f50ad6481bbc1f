import { Settings2 } from 'lucide-react';
import { type ComponentType, type Ref, Suspense, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { TogglePill } from '@/kit/controls/TogglePill';
import { latePart } from '@/kit/late/latePart';
import { SaveToLibraryHost } from '../history/SaveToLibraryHost';
import { PlazaPublishHost } from '../publishing/PlazaPublishHost';
import type { TtsPageId } from '../records';
import { speechNavigation } from './navigation';
import { type SpeechPageProps, type SpeechPanelProps, speechPages, speechPanels } from './pages';
import { SpeechEditorLoadingShell } from './SpeechEditorLoadingShell';
import { settingsColumn } from './SpeechSettings';
import styles from './shell.module.css';
import { useSpacePlayback } from './useSpacePlayback';

/** Each part loads when it is first shown. */
const pageParts = new Map(speechPages.map(({ id, load }) => [id, latePart<SpeechPageProps>(load)]));
const panelParts = new Map(speechPanels.map(({ id, load }) => [id, latePart(load)]));

/** Shows one page at a time, and the column beside it. */
export function TTSEditorContent({ page }: { page: TtsPageId }) {
  const content = useRef<HTMLDivElement>(null);
  const column = useRef<HTMLElement>(null);
  useSpacePlayback(content);
  /** In a small window the column lies over the page, and with it over the button that speaks. */
  function clearPage() {
    if (column.current && getComputedStyle(column.current).position === 'absolute') {
      speechNavigation.setState({ panel: undefined });
    }
  }
  const [visited, setVisited] = useState<readonly TtsPageId[]>([page]);
  if (!visited.includes(page)) setVisited([...visited, page]);
  return (
    <div ref={content} className={styles.content}>
      <div
        className={styles.pages}
        // For React, settings that a page has put into the column are part of the page: their presses arrive here too.
        onPointerDown={({ currentTarget, target }) => {
          if (target instanceof Node && currentTarget.contains(target)) clearPage();
        }}
      >
        {visited.map(id => (
          <div key={id} hidden={id !== page} className={styles.page}>
            <Page id={id} active={id === page} />
          </div>
        ))}
      </div>
      <SideColumn ref={column} page={page} onApplied={clearPage} />
      <SaveToLibraryHost />
      <PlazaPublishHost />
    </div>
  );
}

function Page({ id, active }: { id: TtsPageId; active: boolean }) {
  const Part: ComponentType<SpeechPageProps> | undefined = pageParts.get(id);
  return (
    <Suspense fallback={<SpeechEditorLoadingShell />}>{Part && <Part page={id} active={active} />}</Suspense>
  );
}

/** Stands outside the component: with a new function, React would rebuild the settings in the column. */
const holdColumn = (element: HTMLElement | null) => settingsColumn.setState({ element });

/** Only these pages have a history, and a script that a template can replace. */
const speakingPages: readonly TtsPageId[] = ['speech', 'audio-gen'];

/** The settings of the page, or one of the panels. */
function SideColumn({ ref, page, onApplied }: SpeechPanelProps & { ref: Ref<HTMLElement> }) {
  const { panel } = useStore(speechNavigation);
  const hasSettings = useStore(settingsColumn, column => column.users > 0);
  const tabs = [
    ...(hasSettings ? [{ id: 'settings' as const, label: '设置', icon: Settings2 }] : []),
    ...(speakingPages.includes(page) ? speechPanels : []),
  ];
  const open = tabs.find(({ id }) => id === panel)?.id;
  const show = (id: typeof panel) => speechNavigation.setState({ panel: id });
  const Panel = open && open !== 'settings' ? panelParts.get(open) : undefined;
  return (
    <aside
      ref={ref}
      className={styles.side}
      data-open={open !== undefined}
      hidden={tabs.length === 0}
      aria-label="配音工具侧栏"
    >
      <div className={`cx-wrap cx-near ${styles.tabs}`}>
        {tabs.map(({ id, label, icon: Icon }) => (
          <TogglePill key={id} active={id === open} onClick={() => show(id === open ? undefined : id)}>
            <Icon size={14} aria-hidden />
            {label}
          </TogglePill>
        ))}
      </div>
      <div ref={holdColumn} hidden={open !== 'settings'} className={styles.panel} />
      {Panel && (
        <div className={styles.panel}>
          <Suspense fallback={<SpeechEditorLoadingShell />}>
            <Panel page={page} onApplied={onApplied} />
          </Suspense>
        </div>
      )}
    </aside>
  );
}
