import { Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Slider } from '@/kit/controls/Slider';
import { Select } from '@/kit/overlays/Select';
import { useEditor } from '../../core/hooks/useEditor';
import type { TransitionRef } from '../../model/selection';
import { type MediaTime, mediaTimeToSeconds, TICKS_PER_SECOND, toMediaTime } from '../../model/time';
import type { TrackTransition } from '../../model/tracks';
import { maxTransitionDuration, TRANSITION_MIN_DURATION } from '../../timeline/transitions/trackTransitions';
import { transitionRegistry } from '../../timeline/transitions/transitionRegistry';
import { Field, Fields } from './params/ParamRow';
import paramStyles from './params/params.module.css';
import styles from './properties.module.css';

const TRANSITION_DURATION_STEP = TICKS_PER_SECOND / 10;
const noTicks: number[] = [];

export function TransitionProperties({ selected }: { selected: TransitionRef }) {
  const { timeline, selection } = useEditor();
  const found = useEditor(editor => editor.timeline.getTransition(selected));
  useEffect(() => {
    if (!found) selection.clearTransitionSelection();
  }, [found, selection]);

  if (!found) return <p className={styles.centred}>该转场已不存在。</p>;
  const { type, duration } = found.transition;
  const update = (patch: Partial<TrackTransition>) => timeline.updateTransition({ ...selected, patch });
  return (
    <div className={styles.transition}>
      {transitionRegistry.has(type) ? (
        <>
          <Fields>
            <Field isWide label="类型">
              <Select
                aria-label="类型"
                className={paramStyles.select}
                options={transitionRegistry.getAll().map(({ type, name }) => ({ value: type, label: name }))}
                value={type}
                onChange={chosen => chosen !== type && update({ type: chosen })}
              />
            </Field>
          </Fields>
          <DurationField
            duration={duration}
            max={maxTransitionDuration(found)}
            onChange={next => update({ duration: next })}
          />
        </>
      ) : (
        <p className="cx-note">这个转场来自更新版本的剪辑工作台，当前版本无法渲染，会原样保留。</p>
      )}
      <Button
        variant="secondary"
        size="sm"
        iconLeft={<Trash2 />}
        onClick={() => timeline.removeTransition(selected)}
      >
        删除转场
      </Button>
    </div>
  );
}

interface DurationFieldProps {
  duration: MediaTime;
  max: MediaTime;
  onChange(duration: MediaTime): void;
}

/** The transition changes once, when the thumb is let go. */
function DurationField({ duration, max, onChange }: DurationFieldProps) {
  const [pending, setPending] = useState<MediaTime>();
  const shown = pending ?? duration;
  function release() {
    setPending(undefined);
    if (shown !== duration) onChange(toMediaTime({ time: shown }));
  }
  return (
    <Fields>
      <Field isWide label="时长">
        <Slider
          label="时长"
          className={styles.slider}
          value={shown}
          min={TRANSITION_MIN_DURATION}
          max={max}
          step={TRANSITION_DURATION_STEP}
          ticks={noTicks}
          showValue={false}
          onChange={setPending}
          onCommit={release}
        />
        <output className={styles.seconds}>{mediaTimeToSeconds({ time: shown }).toFixed(1)}s</output>
      </Field>
      <p className="cx-note">上限取两侧片段中较短者的时长。</p>
    </Fields>
  );
}
