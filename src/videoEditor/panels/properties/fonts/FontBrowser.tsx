import { useVirtualizer } from '@tanstack/react-virtual';
import { useRef, useState } from 'react';
import { SearchInput } from '@/kit/controls/SearchInput';
import { EditorTabs } from '../../../ui/EditorTabs';
import {
  cssFontFamily,
  FONT_GROUP_TABS,
  type FontCatalogue,
  type FontGroupKey,
  fontDisplayName,
  searchFonts,
} from './fontCatalogue';
import styles from './fontPicker.module.css';

const rowHeight = 36;
const maxListHeight = 288;

interface Choice {
  selected: string | undefined;
  onChoose(family: string): void;
}

/** Opens from the font picker: a search over the families of one group. */
export function FontBrowser({ catalogue, ...choice }: Choice & { catalogue: FontCatalogue }) {
  const [search, setSearch] = useState('');
  const [group, setGroup] = useState<FontGroupKey>('all');
  const tabs = FONT_GROUP_TABS.filter(
    tab => tab.key === 'all' || catalogue.groups.some(({ key }) => key === tab.key),
  ).map(({ key, label }) => ({ value: key, label }));
  const families = searchFonts(catalogue, group, search);
  const { selected } = choice;

  return (
    <div role="dialog" aria-label="选择字体" className={`cx-panel ${styles.browser}`}>
      <div className={styles.search}>
        <SearchInput
          autoFocus
          placeholder={`搜索${tabs.find(tab => tab.value === group)?.label ?? ''}字体…`}
          value={search}
          onChange={setSearch}
        />
      </div>
      <EditorTabs variant="underline" aria-label="字体分类" tabs={tabs} value={group} onChange={setGroup} />
      <p className={styles.notice}>
        {catalogue.notice}
        {selected &&
          !catalogue.selectableFamilies.includes(selected) &&
          `当前工程用的「${fontDisplayName(selected)}」不在其中，已用系统字体显示。`}
      </p>
      {families.length > 0 ? (
        <FontList key={`${group} ${search}`} {...choice} families={families} />
      ) : (
        <p className={styles.none}>未找到字体。</p>
      )}
    </div>
  );
}

function FontList({ families, ...choice }: Choice & { families: string[] }) {
  const listRef = useRef<HTMLDivElement>(null);
  const rows = useVirtualizer({
    count: families.length,
    getScrollElement: () => listRef.current,
    estimateSize: () => rowHeight,
    overscan: 6,
  });
  const height = rows.getTotalSize();
  return (
    <div ref={listRef} className={styles.list} style={{ height: Math.min(maxListHeight, height) }}>
      <div style={{ height }}>
        {rows.getVirtualItems().map(({ index }) => (
          <FontPickerRow key={index} {...choice} index={index} family={families[index] ?? ''} />
        ))}
      </div>
    </div>
  );
}

function FontPickerRow({ index, family, selected, onChoose }: Choice & { index: number; family: string }) {
  return (
    <button
      type="button"
      aria-label={family}
      aria-pressed={family === selected}
      className={styles.row}
      style={{ top: index * rowHeight, height: rowHeight, fontFamily: cssFontFamily(family) }}
      onClick={() => onChoose(family)}
    >
      {fontDisplayName(family)}
    </button>
  );
}
