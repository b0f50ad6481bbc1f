/*
 * Renders the tray of less frequent options: the feature buttons, the Suno bar and a trailing row
 * of chips that open, cycle or link to something. What shows depends on the task, the mode and the
 * model in the console store, on the docking, and on whether the settings event is heard. The
 * chips keep no values themselves; a press calls a handler and the new value comes back through
 * the stores.
 */
import { ArrowUpRight, Layers2, ZoomIn } from 'lucide-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { useHeard } from '@/kit/useHeard';
import { cycleCount } from '../model/modelState';
import { ConsoleSunoBar } from '../model/music/ConsoleSunoBar';
import { handleOpenPricing } from '../run/price';
import { ControlChip } from '../shell/ControlChip';
import { handleBottomBarScaleCycle, useConsoleLayout } from '../shell/layout';
import { useConsole } from '../store';
import styles from './advancedTray.module.css';
import { ConsoleFeatureRow } from './ConsoleFeatureRow';
import { useValuePop } from './useValuePop';

/**
 * Takes one string, because the pop follows its change; callers therefore build the text in a
 * template. `|| undefined` leaves the attribute out when there is no pop.
 */
function Value({ children }: { children: string }) {
  return <b data-pop={useValuePop(children) || undefined}>{children}</b>;
}

/** The tray under the control row, with the less frequent options. */
export function AdvancedTray({ dockedLeft }: { dockedLeft: boolean }) {
  const open = useConsole(state => state.advOpen);
  const count = useConsole(state => state.config.count);
  // A model with a fixed image count leaves nothing to cycle. When the catalogue gives no model,
  // the chip stays.
  const hideCount = useConsole(
    state => state.taskType === 'LIP_SYNC' || !!getCatalogModel(state.modelId)?.config.fixedImageCount,
  );
  // The selector answers with a boolean, so other changes of the store do not render the tray
  // again.
  const showsLooks = useConsole(
    ({ mode, taskType }) => (mode === 'IMAGE' || mode === 'VIDEO') && taskType !== 'LIP_SYNC',
  );
  // The looks chip sends this very event, so it shows only when the event is heard.
  const hasParamSettings = useHeard('orvex_open_param_settings');
  const scale = useConsoleLayout(layout => layout.bottomBarScale);
  // A closed tray stays mounted, and `inert` keeps its controls out of reach of focus and clicks.
  return (
    <div className={styles.tray} data-adv-open={open} inert={!open}>
      <div>
        <div className={styles.content}>
          <ConsoleFeatureRow />
          <ConsoleSunoBar />
          <span className={styles.trailing}>
            {showsLooks && hasParamSettings && (
              <ControlChip
                title="滤镜、风格与视图，一次设好"
                onClick={() => sendWindowEvent('orvex_open_param_settings')}
              >
                <Layers2 aria-hidden />
                滤镜与视图
              </ControlChip>
            )}
            {!hideCount && (
              <ControlChip title="每次运行生成数量：点击循环 1/2/4" onClick={cycleCount}>
                数量 <Value>{`×${count}`}</Value>
              </ControlChip>
            )}
            {!dockedLeft && (
              <ControlChip title="底栏缩放，点击循环" onClick={handleBottomBarScaleCycle}>
                <ZoomIn aria-hidden />
                <Value>{`${Math.round(scale * 100)}%`}</Value>
              </ControlChip>
            )}
            <ControlChip title="价格与功能对照的选用指南（外链）" onClick={handleOpenPricing}>
              价格功能 选用指南
              <ArrowUpRight aria-hidden />
            </ControlChip>
          </span>
        </div>
      </div>
    </div>
  );
}
