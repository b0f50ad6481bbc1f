import { useState } from 'react';
import { clamp } from '@/common/numbers';
import { Button } from '@/kit/controls/Button';
import { Slider } from '@/kit/controls/Slider';
import { Select } from '@/kit/overlays/Select';
import { type BodyType, bodyTypes } from '../../records';
import { director } from '../../store/director';
import styles from './toolbar.module.css';

const mostInRow = 12;

/** Keeps a crowd's number of rows or columns within its limits. */
export const clampToolbarCount = (value: number) =>
  Number.isFinite(value) ? clamp(Math.round(value), 1, mostInRow) : 1;

const bodyOptions = bodyTypes.map(({ id, label }) => ({ value: id, label }));

/** Puts a grid of characters into the scene. */
export function CrowdPanel({ onClose }: { onClose(): void }) {
  const [crowd, setCrowd] = useState({ rows: 3, columns: 3, spacing: 1.2 });
  const [bodyType, setBodyType] = useState<BodyType>('mannequin');
  const { rows, columns, spacing } = crowd;
  const counts = [
    { key: 'rows', label: '行数', value: rows },
    { key: 'columns', label: '列数', value: columns },
  ];
  return (
    <>
      <header className="cx-ends">
        <h3>群众</h3>
        <small>{rows * columns} 人</small>
      </header>
      <Select aria-label="群众体型" value={bodyType} options={bodyOptions} onChange={setBodyType} />
      {counts.map(({ key, label, value }) => (
        <Slider
          key={key}
          label={label}
          value={value}
          min={1}
          max={mostInRow}
          step={1}
          onChange={next => setCrowd({ ...crowd, [key]: clampToolbarCount(next) })}
        />
      ))}
      <Slider
        label="间距"
        value={spacing}
        min={0.6}
        max={4}
        step={0.1}
        onChange={next => setCrowd({ ...crowd, spacing: next })}
      />
      <footer className={styles.buttons}>
        <Button size="sm" variant="secondary" onClick={onClose}>
          取消
        </Button>
        <Button
          size="sm"
          onClick={() => {
            director.addCrowdCharacters({ ...crowd, bodyType });
            onClose();
          }}
        >
          添加
        </Button>
      </footer>
    </>
  );
}
