import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { Group, Panel, Separator } from 'react-resizable-panels';
import { classNames } from '@/kit/classNames';
import { isAnyOverlayOpen } from '@/kit/overlays/overlayStack';
import type { WorkbenchBridge } from '../bridge/bridgeClient';
import { useExportDialogStore } from '../export/exportDialogStore';
import { useMediaPaste } from '../media/import/useMediaPaste';
import { AssetPanel } from '../panels/AssetPanel';
import { PropertiesPanel } from '../panels/properties/PropertiesPanel';
import { PreviewPanel } from '../preview/PreviewPanel';
import { TimelinePanel } from '../timeline/tracks/TimelinePanel';
import styles from './page.module.css';
import { usePanelSizesStore } from './panelSizesStore';

/** A panel's frame. What it holds gets its whole width and height. */
function Pane({ label, children, className, ...props }: { label: string } & ComponentProps<'section'>) {
  return (
    <section aria-label={label} className={classNames(styles.pane, className)} {...props}>
      {children}
    </section>
  );
}

/**
 * Stands below the progress of an export, and goes up again once the pointer has left it and its menus, which follow it:
 * nothing moves away under a click.
 */
function PropertiesPane() {
  const isExporting = useExportDialogStore(
    ({ open, stage }) => open && (stage === 'exporting' || stage === 'delivering'),
  );
  const pane = useRef<HTMLElement>(null);
  const [isBelow, setIsBelow] = useState(isExporting);
  if (isExporting && !isBelow) setIsBelow(true);
  useEffect(() => {
    if (isExporting || !isBelow) return;
    const goUp = () => {
      if (!pane.current?.matches(':hover') && !isAnyOverlayOpen()) setIsBelow(false);
    };
    goUp();
    document.addEventListener('pointerout', goUp);
    return () => document.removeEventListener('pointerout', goUp);
  }, [isExporting, isBelow]);
  return (
    <Pane ref={pane} label="属性面板" className={isBelow ? styles.belowProgress : undefined}>
      <PropertiesPanel />
    </Pane>
  );
}

export function EditorLayout({ bridge }: { bridge?: WorkbenchBridge }) {
  useMediaPaste();
  // Read once: the groups keep their own sizes, and a drag must not draw the panels anew.
  const [{ panels, setPanels }] = useState(usePanelSizesStore.getState);
  return (
    <Group orientation="vertical" onLayoutChanged={setPanels}>
      <Panel id="mainContent" defaultSize={`${panels.mainContent}%`} minSize="30%" maxSize="85%">
        <Group onLayoutChanged={setPanels}>
          <Panel id="tools" defaultSize={`${panels.tools}%`} minSize="15%" maxSize="40%">
            <Pane label="素材面板">
              <AssetPanel bridge={bridge} />
            </Pane>
          </Panel>
          <Separator aria-label="调整素材面板宽度" className={styles.handle} />
          <Panel id="preview" defaultSize={`${panels.preview}%`} minSize="30%">
            <Pane label="预览面板">
              <PreviewPanel />
            </Pane>
          </Panel>
          <Separator aria-label="调整属性面板宽度" className={styles.handle} />
          <Panel id="properties" defaultSize={`${panels.properties}%`} minSize="15%" maxSize="40%">
            <PropertiesPane />
          </Panel>
        </Group>
      </Panel>
      <Separator aria-label="调整时间线高度" className={styles.handle} />
      <Panel id="timeline" defaultSize={`${panels.timeline}%`} minSize="15%" maxSize="70%">
        <Pane label="时间线面板">
          <TimelinePanel />
        </Pane>
      </Panel>
    </Group>
  );
}
