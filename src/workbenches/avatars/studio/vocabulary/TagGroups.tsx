import { Chip } from '@/kit/controls/Chip';
import { toggleTag } from './tags';
import type { ChosenTags, TagGroup } from './vocabulary';
import styles from './vocabulary.module.css';

interface TagGroupsProps {
  groups: readonly TagGroup[];
  chosen: ChosenTags;
  onChange(chosen: ChosenTags): void;
}

export function TagGroups({ groups, chosen, onChange }: TagGroupsProps) {
  return groups.map(({ name, options }) => (
    <fieldset key={name} className={styles.group}>
      <legend>{name}</legend>
      {options.map(option => (
        <Chip
          key={option}
          selected={chosen[name] === option}
          onSelect={() => onChange(toggleTag(chosen, name, option))}
        >
          {option}
        </Chip>
      ))}
    </fieldset>
  ));
}
