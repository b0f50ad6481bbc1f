import { type KeyboardEvent, type ReactNode, useState } from 'react';
import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { containsQuery } from '@/common/texts';
import { SearchInput } from '@/kit/controls/SearchInput';
import { isComposingKey } from '@/kit/keys';
import { useLibraryAssets } from '@/library/items/libraryAssets';
import { useAssetSearch } from '@/storage/library/assetSearch';
import { ChatPopover, type PopoverAnchor } from '../ChatPopover';
import popover from '../popover.module.css';
import { findAssets } from './findAssets';
import { type ChatMention, canvasItemToMention, libraryItemToMention } from './mentions';
import styles from './picker.module.css';
import { useReferenceItems } from './references';

type OnSelect = (mention: ChatMention) => void;

interface TileProps {
  label: string;
  title: string;
  onClick(): void;
  children: ReactNode;
}

const Tile = ({ label, children, ...button }: TileProps) => (
  <button {...button} type="button" className={styles.tile}>
    <i>{children}</i>
    <span>{label}</span>
  </button>
);

const pictureOf = ({ previewUrl, imageUrl }: ReferenceMentionItem) => previewUrl || imageUrl || undefined;

function Choices({ onSelect }: { onSelect: OnSelect }) {
  const [search, setSearch] = useState('');
  const query = search.trim().toLowerCase();
  const items = useReferenceItems().filter(({ searchText }) => containsQuery([searchText], query));
  const assets = findAssets(
    useLibraryAssets(state => state.libraryAssets),
    query,
    useAssetSearch(),
  );

  function takeFirst(event: KeyboardEvent) {
    if (event.key !== 'Enter' || isComposingKey(event)) return;
    // The composer gets the focus now, in which this key would break a line.
    event.preventDefault();
    const [item] = items;
    const [asset] = assets;
    if (item) onSelect(canvasItemToMention(item));
    else if (asset) onSelect(libraryItemToMention(asset));
  }
  return (
    <>
      <h3>@ 画布节点 · 与底栏同源</h3>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the field in it. */}
      <div className={popover.search} onKeyDown={takeFirst}>
        <SearchInput
          autoFocus
          size="sm"
          placeholder="搜索节点或资产名…"
          value={search}
          onChange={setSearch}
        />
      </div>
      <div className={popover.list}>
        {items.length + assets.length === 0 && (
          <p className={popover.none}>
            {query ? `未找到"${search.trim()}"相关引用` : '没有可引用的画布节点或资产'}
          </p>
        )}
        {items.length > 0 && (
          <section aria-label="当前参考图">
            <h3>当前参考图</h3>
            <div className={styles.tiles}>
              {items.map(item => (
                <Tile
                  key={item.id}
                  label={item.name}
                  title={item.displayName}
                  onClick={() => onSelect(canvasItemToMention(item))}
                >
                  <MediaThumb kind={item.kind} url={pictureOf(item)} />
                </Tile>
              ))}
            </div>
          </section>
        )}
        {assets.length > 0 && (
          <section aria-label="资产库">
            <h3>资产库</h3>
            <div className={styles.tiles}>
              {assets.map(asset => (
                <Tile
                  key={asset.id}
                  label={asset.name || '未命名资产'}
                  title={asset.name || '未命名资产'}
                  onClick={() => onSelect(libraryItemToMention(asset))}
                >
                  <MediaThumb kind={asset.type} url={asset.url || undefined} />
                </Tile>
              ))}
            </div>
          </section>
        )}
      </div>
      <footer>输入框敲 @ 同样唤起 · 多模态能力收图，文本能力收节点名与提示词</footer>
    </>
  );
}

/** Chooses a subject for the question, from the console's references and the library. */
export function ChatMentionPicker({ onSelect, ...anchor }: PopoverAnchor & { onSelect: OnSelect }) {
  return (
    <ChatPopover {...anchor} label="引用节点或资产" placement="top">
      <Choices
        onSelect={mention => {
          anchor.onClose();
          onSelect(mention);
        }}
      />
    </ChatPopover>
  );
}
