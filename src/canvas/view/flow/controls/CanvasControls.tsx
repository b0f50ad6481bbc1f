import { ChevronLeft, ChevronRight, ListTree, Map as MapIcon } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { useIconMagnifier } from '@/kit/controls/useIconMagnifier';
import { coversCanvas } from '@/kit/covers/covers';
import { zLayers } from '@/kit/zLayers';
import { viewNeighbours } from '../../neighbours';
import { canvasViewport } from '../viewport/canvasViewport';
import { barBaseLeft, dockedPanelPosition } from './barPlacement';
import { toggleCollapsed, toggleMiniMap, useControlFlags } from './controlFlags';
import styles from './controls.module.css';
import { MiniMap, mapSize } from './MiniMap';
import { pressOrDrag } from './pressOrDrag';
import { StepButtons } from './StepButtons';
import { useBarPlacement } from './useBarPlacement';
import { ZoomMenu } from './ZoomMenu';

const barHeight = 36;

/** The small bar at the lower left: zoom, minimap and directory. Collapsed, it takes the minimap with it. */
export function CanvasControls() {
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => coversCanvas('controls')(bar.current), []);
  const { isCollapsed, showMiniMap } = useControlFlags();
  const { offset, bottom, isDragging, startDrag } = useBarPlacement(bar, isCollapsed);
  useIconMagnifier(bar, '.ctl-body > button', 'x');
  const place = { left: barBaseLeft + offset, bottom, height: barHeight };
  const { openNodeSearch } = viewNeighbours;
  const toggleLabel = isCollapsed ? '展开画布控件' : '收起画布控件';

  return (
    <>
      <div
        ref={bar}
        role="toolbar"
        aria-label="画布控件"
        className={styles.bar}
        style={{ ...place, zIndex: zLayers.CHROME }}
      >
        <IconButton
          label={toggleLabel}
          title={`${toggleLabel}（按住可拖动）`}
          className="ctl-toggle"
          active={isDragging}
          onMouseDown={pressOrDrag({ onPress: toggleCollapsed, onDragStart: startDrag })}
          // A click without a press comes from the keyboard; the mouse is handled above.
          onClick={({ detail }) => detail === 0 && toggleCollapsed()}
        >
          {isCollapsed ? <ChevronRight /> : <ChevronLeft />}
        </IconButton>
        {!isCollapsed && (
          <div className={`ctl-body ${styles.body}`}>
            <IconButton
              label="小地图"
              title="小地图"
              active={showMiniMap}
              aria-pressed={showMiniMap}
              onClick={toggleMiniMap}
            >
              <MapIcon />
            </IconButton>
            {openNodeSearch && (
              <IconButton label="节点目录" title="节点目录" data-node-search-trigger onClick={openNodeSearch}>
                <ListTree />
              </IconButton>
            )}
            <StepButtons />
            <ZoomMenu />
          </div>
        )}
      </div>
      {showMiniMap && !isCollapsed && (
        <MiniMap {...dockedPanelPosition(place, mapSize, canvasViewport.size())} />
      )}
    </>
  );
}
