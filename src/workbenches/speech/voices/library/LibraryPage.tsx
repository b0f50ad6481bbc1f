import { ListFilter, Mic, X } from 'lucide-react';
import { useMemo, useState } from 'react';
import { seedAudioLibraryVoices } from '@/console/model/voices/libraryVoices';
import { getTtsPreviewOverrides } from '@/console/model/voices/previews';
import type { LibraryVoice } from '@/console/model/voices/records';
import { useVoiceCatalog } from '@/console/model/voices/useVoicePreview';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { Tabs } from '@/kit/controls/Tabs';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { Select } from '@/kit/overlays/Select';
import { EmptyState } from '@/kit/status/EmptyState';
import { showSpeechPage } from '../../shell/navigation';
import type { SpeechPageProps } from '../../shell/pages';
import { createSpeechDocument, useSpeechDocument } from '../../stores/speechDocument';
import { useMyVoices } from '../useMyVoices';
import { useVoiceFavorites } from '../useVoiceFavorites';
import { useVoiceSample } from '../useVoiceSample';
import styles from './library.module.css';
import {
  creationHint,
  featuredCollections,
  recommendedCount,
  sortLabels,
  sortVoices,
  type VoiceCollection,
  type VoiceSort,
  voiceCreationPages,
} from './libraryConfig';
import { isOwnVoice, myVoiceToCatalogVoice } from './ownVoices';
import { VoiceCard } from './VoiceCard';
import { VoiceFilterDialog } from './VoiceFilterDialog';
import { emptyVoiceFilter, facetCount, matchesFilter } from './voiceFilter';

const tabs = [
  { value: 'all', label: '全部音色' },
  { value: 'mine', label: '我的音色' },
  { value: 'favorites', label: '我的收藏' },
] as const;
type LibraryTab = (typeof tabs)[number]['value'];

/** Where the user is in the library. */
const libraryDocument = createSpeechDocument({
  page: 'library',
  initial: () => ({
    tab: 'all' as LibraryTab,
    sort: 'heat' as VoiceSort,
    filter: emptyVoiceFilter,
    collection: undefined as string | undefined,
  }),
  fields: {},
});

const sortOptions = Object.entries(sortLabels).map(([value, label]) => ({
  value: value as VoiceSort,
  label,
}));

/** The voices of the catalogue and the user's own. */
export function LibraryPage({ active }: SpeechPageProps) {
  const catalog = useVoiceCatalog();
  // The catalogue is where these voices come from.
  const listed = useMemo(() => catalog && seedAudioLibraryVoices(getTtsPreviewOverrides()), [catalog]);
  const preset = listed ?? seedAudioLibraryVoices(getTtsPreviewOverrides());
  const own = useMyVoices().map(myVoiceToCatalogVoice);
  const { favorites, toggleFavorite } = useVoiceFavorites();
  const { tab, sort, filter, collection: collectionId } = useSpeechDocument(libraryDocument);
  const [isFiltering, setFiltering] = useState(false);

  const voices = [...own, ...preset.filter(({ id }) => !own.some(voice => voice.id === id))];
  const preview = useVoiceSample(id => voices.find(voice => voice.id === id)?.previewUrl, active);
  const collection = featuredCollections.find(({ id }) => id === collectionId);
  const inTab = {
    all: () => true,
    mine: isOwnVoice,
    favorites: ({ id }: LibraryVoice) => favorites.has(id),
  }[tab];
  const shown = sortVoices(
    voices.filter(
      voice =>
        inTab(voice) &&
        matchesFilter(voice, filter) &&
        (!collection || (!isOwnVoice(voice) && collection.holds(voice))),
    ),
    sort,
  );
  const facets = facetCount(filter);
  const isBrowsing = tab === 'all' && !collection && !filter.search.trim() && facets === 0;

  const cards = (list: readonly LibraryVoice[]) => (
    <div className={styles.grid}>
      {list.map(voice => (
        <VoiceCard
          key={voice.id}
          voice={voice}
          favorite={favorites.has(voice.id)}
          playing={preview.playingId === voice.id}
          onToggleFavorite={toggleFavorite}
          onPreview={({ id }) => preview.toggle(id)}
          onCopyId={id => copyWithToast(id, '音色 ID 已复制')}
          onOpenClone={voiceId => showSpeechPage('voice-clone', { voiceId })}
          onUseVoice={voiceId => showSpeechPage('speech', { voiceId })}
          showTags
          maxTags={2}
          showGender={!isOwnVoice(voice)}
        />
      ))}
    </div>
  );
  return (
    <div className={styles.page}>
      <div className={styles.bar}>
        <Tabs
          value={tab}
          tabs={tabs}
          onChange={value => libraryDocument.change({ tab: value, collection: undefined })}
        />
        <div className={styles.search}>
          <SearchInput
            size="sm"
            value={filter.search}
            onChange={search => libraryDocument.change({ filter: { ...filter, search } })}
            placeholder="搜索音色名称或音色ID"
          />
        </div>
        <Button
          variant={facets > 0 ? 'primary' : 'secondary'}
          size="sm"
          iconLeft={<ListFilter size={14} />}
          onClick={() => setFiltering(true)}
        >
          {facets > 0 ? `筛选 (${facets})` : '筛选'}
        </Button>
        <Select
          size="sm"
          aria-label="排序"
          value={sort}
          options={sortOptions}
          onChange={value => libraryDocument.change({ sort: value })}
        />
      </div>
      {isBrowsing && (
        <>
          <h3>推荐音色</h3>
          {cards(sortVoices(preset, 'heat').slice(0, recommendedCount()))}
          <h3>精选合集</h3>
          <div className={styles.collections}>
            {featuredCollections.map(entry => (
              <CollectionCard
                key={entry.id}
                collection={entry}
                onOpen={() => libraryDocument.change({ collection: entry.id })}
              />
            ))}
          </div>
          <h3>全部音色</h3>
        </>
      )}
      {collection && (
        <h3>
          {collection.label}
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<X size={14} />}
            onClick={() => libraryDocument.change({ collection: undefined })}
          >
            返回全部
          </Button>
        </h3>
      )}
      {shown.length > 0 ? cards(shown) : <NoVoices tab={tab} hasOwn={own.length > 0} />}
      <VoiceFilterDialog
        open={isFiltering}
        onClose={() => setFiltering(false)}
        voices={voices.filter(inTab)}
        value={filter}
        onApply={value => libraryDocument.change({ filter: value })}
      />
    </div>
  );
}

function NoVoices({ tab, hasOwn }: { tab: LibraryTab; hasOwn: boolean }) {
  if (tab !== 'mine' || hasOwn) {
    return <EmptyState title={tab === 'favorites' ? '这里没有收藏的音色' : '没有匹配的音色'} />;
  }
  return (
    <EmptyState
      icon={<Mic />}
      title="还没有自己的音色"
      hint={creationHint()}
      actions={voiceCreationPages().map(({ id, label }) => (
        <Button key={id} variant="secondary" onClick={() => showSpeechPage(id)}>
          {label}
        </Button>
      ))}
    />
  );
}

const pictureOf = (name: string) => `tts/collections/${name}.png`;

function CollectionCard({ collection, onOpen }: { collection: VoiceCollection; onOpen(): void }) {
  const { label, description, picture } = collection;
  return (
    <button
      type="button"
      className={styles.collection}
      style={{ backgroundImage: `url(${pictureOf(`${picture}-bg`)})` }}
      onClick={onOpen}
    >
      <span className={styles.sleeve}>
        <img src={pictureOf('tape')} alt="" className={styles.tape} />
        <img src={pictureOf(picture)} alt="" />
      </span>
      <span>
        <strong>{label}</strong>
        <small>{description}</small>
      </span>
    </button>
  );
}
