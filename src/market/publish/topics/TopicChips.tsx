import { useLoader } from '@/account/useLoader';
import { Chip } from '@/kit/controls/Chip';
import { listPresetTopics } from '../../requests/browse';
import {
  appendTopic,
  normalizeTopicName,
  parseTopicTokens,
  removeTopic,
  type TopicLimits,
} from '../../topics';
import styles from './topics.module.css';

interface TopicChipsProps {
  value: string;
  onChange(text: string): void;
  limits: TopicLimits;
}

export function isValidTopicName(name: string, limits: TopicLimits): boolean {
  const { tokens } = parseTopicTokens(`#${name}`, limits);
  return tokens.length === 1 && tokens[0]?.name === name;
}

/** The platform's own topics, put into the text and taken out by a click. */
export function TopicChips({ value, onChange, limits }: TopicChipsProps) {
  const { data = [] } = useLoader(listPresetTopics);
  const presets = data.filter(({ name }) => isValidTopicName(name, limits));
  const keys = parseTopicTokens(value, limits).names.map(normalizeTopicName);
  if (presets.length === 0) return null;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame of its own.
    <div role="group" aria-label="话题" className={styles.chips}>
      <span>话题</span>
      {presets.map(({ id, name }) => {
        const isIn = keys.includes(normalizeTopicName(name));
        return (
          <Chip
            key={id}
            selected={isIn}
            disabled={!isIn && keys.length >= limits.maxTopics}
            // What is written on must not become a part of the topic.
            onSelect={() =>
              onChange(isIn ? removeTopic(value, name, limits) : `${appendTopic(value, name, limits)} `)
            }
          >
            #{name}
          </Chip>
        );
      })}
    </div>
  );
}
