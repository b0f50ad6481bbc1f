import { Trash2 } from 'lucide-react';
import type { ShotTextField, StoryboardShot } from '@/generation/shots/records';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { Select } from '@/kit/overlays/Select';
import { movementLabel } from '../movement/movementRules';
import { type ShotMentions, StoryboardTextField } from './StoryboardTextField';
import { apertures, focalLengths } from './shotList';
import styles from './storyboard.module.css';

interface ShotCardProps {
  shot: StoryboardShot;
  number: number;
  /** The writing goes on in the last shot. */
  isLast: boolean;
  /** The seconds of the longest video. */
  longest: number;
  mentions: ShotMentions;
  onChange(changes: Partial<StoryboardShot>): void;
  onEditMovement(): void;
  onDelete(): void;
}

export function ShotCard({
  shot,
  number,
  isLast,
  longest,
  mentions,
  onChange,
  onEditMovement,
  onDelete,
}: ShotCardProps) {
  const choice = (
    field: 'camera' | 'aperture' | 'duration',
    label: string,
    values: string[],
    placeholder: string,
  ) => (
    <div className={styles.control}>
      <span className={styles.caption}>{label}</span>
      <Select
        aria-label={label}
        value={shot[field]}
        placeholder={placeholder}
        options={values.map(value => ({ value, label: value }))}
        // The list has no empty entry: choosing the chosen one again takes it back.
        onChange={value => onChange({ [field]: value === shot[field] ? '' : value })}
      />
    </div>
  );
  const text = (field: ShotTextField) => ({
    ...mentions,
    prompt: shot[field],
    onChange: (value: string) => onChange({ [field]: value, [`${field}Resolved`]: undefined }),
  });
  const movement = movementLabel(shot);
  return (
    <section className={styles.card} aria-label={`分镜 ${number}`}>
      <header>
        <h3 className="cx-title">分镜 {number}</h3>
        <IconButton label={`删除分镜${number}`} size="sm" onClick={onDelete}>
          <Trash2 size={14} />
        </IconButton>
      </header>
      <div className={styles.controls}>
        {choice('camera', '焦距', focalLengths, '选择')}
        {choice('aperture', '光圈', apertures, '选择')}
        <div className={styles.control}>
          <span className={styles.caption}>运镜</span>
          <Button variant="secondary" className={styles.movement} title={movement} onClick={onEditMovement}>
            <span data-empty={!shot.movement || undefined}>{movement}</span>
          </Button>
        </div>
        {choice(
          'duration',
          '时长',
          Array.from({ length: longest }, (_, at) => String(at + 1)),
          '空',
        )}
      </div>
      <StoryboardTextField
        {...text('foreground')}
        label="前景"
        placeholder="描述前景，可 @ 引用素材..."
        singleLine
        startsFocused={isLast}
      />
      <StoryboardTextField
        {...text('background')}
        label="远景"
        placeholder="描述远景，可 @ 引用素材..."
        singleLine
      />
      <StoryboardTextField
        {...text('requirement')}
        label="要求"
        placeholder="输入分镜要求描述，可 @ 引用素材..."
      />
    </section>
  );
}
