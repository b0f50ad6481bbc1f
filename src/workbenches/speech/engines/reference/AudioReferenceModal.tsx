import { Play, Square } from 'lucide-react';
import { useState } from 'react';
import { containsQuery } from '@/common/texts';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import { Tabs } from '@/kit/controls/Tabs';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { VoiceOrb } from '../../script/VoiceTiles';
import { useVoiceSample } from '../../voices/useVoiceSample';
import type { ReferenceItem } from '../seed/records';
import type { SeedVoice } from '../seed/seedVoices';
import { labelsOf } from './mentions';
import styles from './reference.module.css';

const tabs = [
  { value: 'voices' as const, label: '音色库' },
  { value: 'own' as const, label: '我的音色' },
];

interface AudioReferenceModalProps {
  onClose(): void;
  voices: readonly SeedVoice[];
  /** The references that the list holds already. */
  refItems: readonly ReferenceItem[];
  onPickVoice(voiceId: string): void;
  onPickRef(id: string): void;
}

/** Lets the text cite a voice, or a reference of the list. It starts anew each time it is rendered. */
export function AudioReferenceModal(props: AudioReferenceModalProps) {
  const { onClose, voices, refItems, onPickVoice, onPickRef } = props;
  const [tab, setTab] = useState<'voices' | 'own'>('voices');
  const [search, setSearch] = useState('');
  const preview = useVoiceSample(id => voices.find(voice => voice.id === id)?.previewUrl);
  const labels = labelsOf(refItems);
  const shownVoices = voices.filter(({ id, name }) => containsQuery([id, name], search));
  const shownRefs = refItems
    .map((item, at) => ({ ...item, label: labels[at] ?? '' }))
    .filter(({ label, name }) => containsQuery([label, name], search));
  const isEmpty = tab === 'voices' ? shownVoices.length === 0 : shownRefs.length === 0;
  const pick = (choose: (id: string) => void, id: string) => {
    onClose();
    choose(id);
  };

  return (
    <Modal sub open onClose={onClose} title="音频引用" width={720} initialFocus="input">
      <div className="cx-column">
        <Tabs value={tab} tabs={tabs} onChange={setTab} />
        <SearchInput
          aria-label="搜索音色"
          value={search}
          onChange={setSearch}
          placeholder="搜索音色名称或音色ID"
        />
        {isEmpty && (
          <EmptyState
            size="sm"
            title="暂无音色"
            hint={tab === 'own' ? '先用「添加参考音频」加入音频，加入后可在正文里 @ 它' : undefined}
          />
        )}
        <ul className={styles.rows}>
          {tab === 'voices'
            ? shownVoices.map(({ id, name, trait, avatar, previewUrl }) => {
                const isPlaying = preview.playingId === id;
                const used = refItems.some(({ speaker }) => speaker === id);
                return (
                  <li key={id} className={styles.item}>
                    <VoiceOrb id={id} avatar={avatar} name={name} />
                    <span className={styles.name}>{name}</span>
                    <small>{trait}</small>
                    <IconButton
                      size="sm"
                      label={previewUrl ? (isPlaying ? '停止试听' : `试听 ${name}`) : '暂无样音'}
                      title={previewUrl ? undefined : '该音色暂无样音'}
                      disabled={!previewUrl}
                      onClick={() => preview.toggle(id)}
                    >
                      {isPlaying ? <Square /> : <Play />}
                    </IconButton>
                    <Button
                      size="sm"
                      variant="secondary"
                      aria-label={`使用 ${name}`}
                      onClick={() => pick(onPickVoice, id)}
                    >
                      {used ? '已用' : '使用'}
                    </Button>
                  </li>
                );
              })
            : shownRefs.map(({ id, name, label }) => (
                <li key={id} className={styles.item}>
                  <strong>@{label}</strong>
                  <span className={styles.name}>{name}</span>
                  <Button
                    size="sm"
                    variant="secondary"
                    aria-label={`使用 ${name}`}
                    onClick={() => pick(onPickRef, id)}
                  >
                    使用
                  </Button>
                </li>
              ))}
        </ul>
      </div>
    </Modal>
  );
}
