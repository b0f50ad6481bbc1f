import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { IconButton } from '@/kit/controls/IconButton';
import { PickerCell, type PickerOption } from './PickerCell';
import styles from './picker.module.css';
import { startWheelStrip } from './wheelStrip';

interface PickerWheelProps {
  options: readonly PickerOption[];
  value: string;
  onChoose(index: number): void;
}

export function PickerWheel({ options, value, onChoose }: PickerWheelProps) {
  const stripRef = useRef<HTMLDivElement>(null);
  const wheel = useRef<ReturnType<typeof startWheelStrip>>(null);
  const current = options.findIndex(option => option.value === value);

  const onRest = useEffectEvent(onChoose);
  useLayoutEffect(() => {
    wheel.current = stripRef.current && startWheelStrip(stripRef.current, index => onRest(index));
    return wheel.current?.stop;
  }, []);
  useLayoutEffect(() => {
    if (options.length > 0) wheel.current?.follow(current);
  }, [current, options.length]);

  function select(index: number) {
    wheel.current?.centre(index, true);
    onChoose(index);
  }
  const previous = options.findLastIndex(({ disabled }, index) => index < current && !disabled);
  const next = options.findIndex(({ disabled }, index) => index > current && !disabled);
  return (
    <>
      <IconButton label="上一项" size="sm" disabled={previous < 0} onClick={() => select(previous)}>
        <ChevronLeft />
      </IconButton>
      <div className={styles.window}>
        <div ref={stripRef} className={styles.strip}>
          {options.map((option, index) => (
            <PickerCell
              key={option.value}
              option={option}
              pressed={index === current}
              onClick={() => select(index)}
            />
          ))}
        </div>
      </div>
      <IconButton label="下一项" size="sm" disabled={next < 0} onClick={() => select(next)}>
        <ChevronRight />
      </IconButton>
    </>
  );
}
