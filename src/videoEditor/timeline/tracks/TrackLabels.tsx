import {
  ChevronDown,
  ChevronUp,
  Eye,
  EyeOff,
  Lock,
  LockOpen,
  type LucideIcon,
  Volume2,
  VolumeX,
} from 'lucide-react';
import { memo, useLayoutEffect, useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { resolvePropertyBinding } from '../../animation/bindings';
import { useEditor } from '../../core/hooks/useEditor';
import type { TimelineTrack, TrackType } from '../../model/tracks';
import { getTrackHeight, HEADER_HEIGHT, KEYFRAME_LANE_HEIGHT_PX, TRACKS_TOP_OFFSET } from '../view/rows';
import { useTimelineView, useViewState } from '../view/viewContext';
import styles from './trackLabels.module.css';

const TOOLTIP_DELAY_MS = 200;
const TYPE_LABELS: Record<TrackType, string> = {
  video: '视频',
  audio: '音频',
  text: '文字',
  graphic: '图形',
  effect: '特效',
};

function TrackToggleButton(props: {
  isPressed: boolean;
  titles: [string, string];
  icons: [LucideIcon, LucideIcon];
  onClick: () => void;
}) {
  const state = props.isPressed ? 1 : 0;
  const [title, Icon] = [props.titles[state], props.icons[state]];
  return (
    <Tooltip content={title} delay={TOOLTIP_DELAY_MS}>
      <IconButton
        size="sm"
        label={title}
        aria-pressed={props.isPressed}
        className={styles.toggle}
        onClick={props.onClick}
      >
        <Icon size={14} />
      </IconButton>
    </Tooltip>
  );
}

function LayerOrderButtons({
  trackId,
  isFirst,
  isLast,
}: {
  trackId: string;
  isFirst: boolean;
  isLast: boolean;
}) {
  const { timeline } = useEditor();
  const buttons = [
    { direction: 'up', title: '上移一层（画面更靠前）', Icon: ChevronUp, disabled: isFirst },
    { direction: 'down', title: '下移一层（画面更靠后）', Icon: ChevronDown, disabled: isLast },
  ] as const;
  return (
    <div className={styles.layerOrder}>
      {buttons.map(({ direction, title, Icon, disabled }) => (
        <Tooltip key={direction} content={title} delay={TOOLTIP_DELAY_MS}>
          <button
            type="button"
            aria-label={title}
            disabled={disabled}
            onClick={() => timeline.moveTrack({ trackId, direction })}
          >
            <Icon size={12} />
          </button>
        </Tooltip>
      ))}
    </div>
  );
}

interface TrackControlsProps extends Pick<TimelineTrack, 'type' | 'locked' | 'muted' | 'hidden'> {
  trackId: string;
  index: number;
  mainIndex: number;
}

/** Takes the track's flags, not the track: editing its clips draws no buttons anew. */
const TrackControls = memo(function TrackControls(props: TrackControlsProps) {
  const { trackId, type, index, mainIndex, locked = false, muted = false, hidden = false } = props;
  const { timeline } = useEditor();
  return (
    <div
      className={styles.controls}
      style={{ height: getTrackHeight(type) }}
      data-hidden={hidden || undefined}
    >
      {index < mainIndex && (
        <LayerOrderButtons trackId={trackId} isFirst={index === 0} isLast={index === mainIndex - 1} />
      )}
      <TrackToggleButton
        isPressed={locked}
        titles={['锁定轨道', '解锁轨道']}
        icons={[LockOpen, Lock]}
        onClick={() => timeline.toggleTrackLock({ trackId })}
      />
      {type === 'video' || type === 'audio' ? (
        <TrackToggleButton
          isPressed={muted}
          titles={['静音轨道', '取消静音']}
          icons={[Volume2, VolumeX]}
          onClick={() => timeline.toggleTrackMute({ trackId })}
        />
      ) : (
        <span className={styles.absent} />
      )}
      {type === 'audio' ? (
        <span className={styles.absent} />
      ) : (
        <TrackToggleButton
          isPressed={hidden}
          titles={['隐藏轨道', '显示轨道']}
          icons={[Eye, EyeOff]}
          onClick={() => timeline.toggleTrackVisibility({ trackId })}
        />
      )}
      {index === mainIndex ? (
        <Tooltip
          content="主轨：始终在画面最底层，上方副轨按从上到下的顺序叠在它上面"
          delay={TOOLTIP_DELAY_MS}
        >
          <span className={styles.mainBadge}>主轨</span>
        </Tooltip>
      ) : (
        <span className={styles.badge}>{TYPE_LABELS[type]}</span>
      )}
    </div>
  );
});

function propertyName({ elements }: TimelineTrack, path: string): string {
  const element = elements.find(({ animations }) => animations?.[path]);
  return (element && resolvePropertyBinding({ element, path })?.param.label) ?? path;
}

export function TrackLabels() {
  const view = useTimelineView();
  const list = useRef<HTMLDivElement>(null);
  const rows = useViewState(state => state.rows);
  const mounted = useViewState(state => state.mounted);
  const selectedTrackIds = useViewState(state => state.selectedTrackIds);
  const mainIndex = useEditor(editor => editor.timeline.getTracks()?.overlay.length ?? 0);
  useLayoutEffect(
    () => view.onScroll(() => list.current?.style.setProperty('translate', `0 ${-view.scrollTop}px`)),
    [view],
  );

  return (
    <div
      role="none"
      className={styles.column}
      onWheel={view.scrollByWheel}
      onClick={({ target }) =>
        target instanceof Element && !target.closest('button') && view.editor.selection.clearSelection()
      }
    >
      <div className={styles.corner} style={{ height: HEADER_HEIGHT }} />
      <div ref={list} className={styles.list} style={{ marginTop: TRACKS_TOP_OFFSET }}>
        {rows.map(({ track, top, height, lanes }, index) => {
          const { id: trackId, type, locked, muted, hidden } = track;
          if (top > mounted.bottom || top + height < mounted.top) return null;
          return (
            <div
              key={trackId}
              className={styles.entry}
              style={{ top, height }}
              data-track-id={trackId}
              data-selected={selectedTrackIds.has(trackId) || undefined}
            >
              <TrackControls
                trackId={trackId}
                type={type}
                locked={locked}
                muted={muted}
                hidden={hidden}
                index={index}
                mainIndex={mainIndex}
              />
              {lanes.map(path => (
                <div
                  key={path}
                  className={styles.property}
                  style={{ lineHeight: `${KEYFRAME_LANE_HEIGHT_PX}px` }}
                >
                  {propertyName(track, path)}
                </div>
              ))}
            </div>
          );
        })}
      </div>
    </div>
  );
}
