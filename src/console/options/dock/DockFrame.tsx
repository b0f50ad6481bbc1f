/*
 * Wraps a module's content in an `OptionPanel` with that module's look and adds a button that
 * switches the size. The size lives in one store outside the components, which starts from the
 * saved setting; a switch writes the setting and the store together, so open frames follow at
 * once.
 */
import { Maximize2, Minimize2 } from 'lucide-react';
import type { CSSProperties, ReactNode } from 'react';
import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { IconButton } from '@/kit/controls/IconButton';
import { OptionPanel } from '../panels/OptionPanel';
import type { PanelControl } from '../panels/useConsolePanels';
import styles from './dock.module.css';
import { dockLooks } from './dockLooks';
import { type DockModule, dockModuleLabel } from './modules';

/**
 * Just the text '1' means large; any other value reads as small. The store calls this once, when
 * it is created.
 */
const readDockPanelExpanded = () => readSetting(settingsKeys.dockPanelExpanded) === '1';

/** All dock panels are large or small together. */
const useExpanded = create(readDockPanelExpanded);

/**
 * The state is a bare boolean, so it is replaced whole and not merged.
 */
function setExpanded(expanded: boolean) {
  writeSetting(settingsKeys.dockPanelExpanded, expanded ? '1' : '0');
  useExpanded.setState(expanded, true);
}

interface DockFrameProps {
  module: DockModule;
  control: PanelControl;
  /** The name of what is chosen. */
  chosen?: string;
  /** Why the panel can't be opened now. */
  refusal?: string;
  children: ReactNode;
}

/** A module's button and the frame of its panel, which can be made larger to show more cards. */
export function DockFrame({ module, chosen, refusal, children, ...panel }: DockFrameProps) {
  const expanded = useExpanded();
  // `columns` is taken out because the rest is spread into the panel as its title, icon and
  // alignment.
  const { columns, ...look } = dockLooks[module];
  const sizeLabel = expanded ? '收起面板' : '展开面板';
  // The large size has two more columns: styles go from 2 to 4 and filters from 3 to 5, while the
  // width grows from 420 to 760. The cast is needed because `CSSProperties` doesn't know custom
  // properties.
  const size = { '--columns': expanded ? columns + 2 : columns } as CSSProperties;
  return (
    <OptionPanel
      {...panel}
      {...look}
      disabled={refusal !== undefined}
      buttonText={dockModuleLabel(module)}
      hint={refusal ?? (chosen && `${look.title}：${chosen}`)}
      isOn={chosen !== undefined}
      width={expanded ? 760 : 420}
      headerActions={
        <IconButton size="sm" label={sizeLabel} title={sizeLabel} onClick={() => setExpanded(!expanded)}>
          {expanded ? <Minimize2 size={13} /> : <Maximize2 size={13} />}
        </IconButton>
      }
    >
      <div className={styles.frame} style={size} data-expanded={expanded || undefined}>
        {children}
      </div>
    </OptionPanel>
  );
}
