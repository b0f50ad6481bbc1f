/*
 * Draws the appearance page: font size, canvas quality, the built-in themes by group and the
 * custom ones. The settings themselves live in shared stores, which the parts read through hooks
 * and change through setters. Built-in and custom themes are compared with the same active id, so
 * choosing one kind takes the mark off the other. Local state exists only for the custom themes:
 * whether the chooser is open and which theme is being edited.
 */
import { Pencil, Plus, Trash2 } from 'lucide-react';
import { useState, useSyncExternalStore } from 'react';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { toast } from '@/kit/dialogs/toast';
import { Select } from '@/kit/overlays/Select';
import { setFontScale, useCustomThemes, useFontScale, useTheme } from '@/kit/theme/themeStore';
import { type SystemThemeId, systemThemeIds, systemThemes, themeGroupTitles } from '@/kit/theme/themes';
import type { ThemeTokens } from '@/kit/theme/themeTokens';
import { Note, Section } from '../pieces';
import { CustomThemeEditor } from './CustomThemeEditor';
import { askToDeleteTheme, createCustomTheme, sourceOf } from './customThemes';
import styles from './theme.module.css';

/**
 * The store keeps the scale while the select works with `value`, so this table is searched in both
 * directions.
 */
const fontSizes = [
  { value: 'sm', label: '小', scale: 0.9 },
  { value: 'md', label: '标准', scale: 1 },
  { value: 'lg', label: '大', scale: 1.12 },
  { value: 'xl', label: '特大', scale: 1.25 },
];

const qualities = [
  { value: 'auto', label: '自动' },
  { value: 'high', label: '画质优先' },
  { value: 'perf', label: '性能优先' },
] as const;

/**
 * Has one key more than there are choices: "slow" is the text for "auto" on a machine that was
 * found to drop frames.
 */
const qualityNotes = {
  high: '拖动 / 平移画布时也保留点阵背景与磨砂效果。性能不足的机器可能掉帧。',
  perf: '拖动 / 平移画布时临时关闭点阵背景与磨砂效果，松手立刻恢复；空闲时生成中与加载中的动画改用简化版，连线不再流动、选中时不放流光，降低耗电与发热。',
  slow: '已检测到本机拖动画布掉帧，交互时会临时关闭点阵背景与磨砂效果，松手立刻恢复。',
  auto: '按本机实际帧率自动决定：流畅则全程保留视觉效果，持续掉帧才在交互时临时简化。',
};

export function ThemePage() {
  const { theme, setTheme } = useTheme();
  function choose(id: SystemThemeId) {
    // Without this, a click on the active theme would announce a switch that didn't take place.
    if (id === theme) return;
    setTheme(id);
    toast.success('主题已切换');
  }
  // Sections come in the order of themeGroupTitles and cards in that of systemThemeIds. A theme
  // whose group has no title there wouldn't be shown at all.
  return (
    <>
      <div className={styles.halves}>
        <FontSize />
        <CanvasQuality />
      </div>
      {Object.entries(themeGroupTitles).map(([group, title]) => (
        <Section key={group} title={title}>
          <div className={styles.cards}>
            {systemThemeIds
              .filter(id => systemThemes[id].group === group)
              .map(id => (
                <ThemeCard
                  key={id}
                  look={id}
                  name={systemThemes[id].label}
                  hint={systemThemes[id].description}
                  isActive={id === theme}
                  onChoose={() => choose(id)}
                />
              ))}
          </div>
        </Section>
      ))}
      <CustomThemes />
      <Note>共 14 种主题，也可以在其中任一种的基础上新建。</Note>
    </>
  );
}

/**
 * A stored scale that equals none of the entries, such as 1.1, is shown as "md", but the scale
 * itself stays 1.1 until the user chooses another size.
 */
function FontSize() {
  const current = useFontScale();
  return (
    <Section title="字体大小">
      <Select
        aria-label="字体大小"
        options={fontSizes}
        value={fontSizes.find(({ scale }) => scale === current)?.value ?? 'md'}
        onChange={key => setFontScale(fontSizes.find(({ value }) => value === key)?.scale ?? 1)}
      />
      <Note>全局设置，作用于所有主题</Note>
    </Section>
  );
}

function CanvasQuality() {
  // The functions are taken off the store and called without it, so they must not rely on `this`.
  const { subscribe, getPreference, isDetectedSlow, setPreference } = renderQualityStore;
  const preference = useSyncExternalStore(subscribe, getPreference);
  // Subscribed to like the preference, so that the note can change while the page is open, once
  // the store announces a slow machine.
  const isSlow = useSyncExternalStore(subscribe, isDetectedSlow);
  // The detection alters the note for "auto" alone; whoever chose "high" on a slow machine still
  // reads the note for "high".
  return (
    <Section title="画布画质">
      <Select aria-label="画布画质" options={qualities} value={preference} onChange={setPreference} />
      <Note>{qualityNotes[preference === 'auto' && isSlow ? 'slow' : preference]}</Note>
    </Section>
  );
}

interface ThemeCardProps {
  /**
   * The id of a built-in theme, or the tokens of a custom one. The card tells them apart by
   * whether it is a string.
   */
  look: SystemThemeId | ThemeTokens;
  name: string;
  hint: string;
  isActive: boolean;
  onChoose(): void;
}

/** Drawn in the theme that it stands for. */
function ThemeCard({ look, name, hint, isActive, onChoose }: ThemeCardProps) {
  const isBuiltIn = typeof look === 'string';
  // A built-in theme comes from its class, such as "theme-" followed by its id. A custom one has
  // no class, so its tokens are set as inline CSS variables on the sample, which leaves the rest
  // of the page in the current theme.
  return (
    <button type="button" className={styles.card} aria-pressed={isActive} onClick={onChoose}>
      <span
        className={`${styles.sample} theme-scope ${isBuiltIn ? `theme-${look}` : ''}`}
        style={isBuiltIn ? undefined : look}
        aria-hidden
      />
      <b>{name}</b>
      <small className="cx-fine">{hint}</small>
    </button>
  );
}

function CustomThemes() {
  const { theme, setTheme } = useTheme();
  const customThemes = useCustomThemes();
  const [isChoosing, setChoosing] = useState(false);
  const [editedId, setEditedId] = useState<string>();
  // Only the id is kept and the theme is looked up on each render. The editor thus gets every
  // change at once, and disappears when its theme is deleted.
  const edited = customThemes.find(({ id }) => id === editedId);
  function copy(baseId: SystemThemeId) {
    // The new theme's id goes straight into the edit state, so its editor opens without another
    // click.
    setEditedId(createCustomTheme(baseId));
    setChoosing(false);
  }
  // The edit and delete buttons lie beside the card and not within it, because the card is itself
  // a button and HTML allows no button inside another. The chooser takes the place of the add
  // button until a base theme is picked.
  return (
    <Section title="自定义">
      <div className={styles.cards}>
        {customThemes.map(custom => (
          <div key={custom.id} className={styles.custom}>
            <ThemeCard
              look={custom.tokens}
              name={custom.name}
              hint={sourceOf(custom)}
              isActive={custom.id === theme}
              onChoose={() => setTheme(custom.id)}
            />
            <span className={styles.actions}>
              <IconButton size="sm" label="编辑" title="编辑" onClick={() => setEditedId(custom.id)}>
                <Pencil />
              </IconButton>
              <IconButton size="sm" label="删除" title="删除" onClick={() => askToDeleteTheme(custom)}>
                <Trash2 />
              </IconButton>
            </span>
          </div>
        ))}
        {isChoosing ? (
          <div className={styles.chooser}>
            <b>从哪个主题复制？</b>
            {systemThemeIds.map(id => (
              <Chip key={id} onSelect={() => copy(id)}>
                {systemThemes[id].label}
              </Chip>
            ))}
          </div>
        ) : (
          <button type="button" className={styles.add} onClick={() => setChoosing(true)}>
            <Plus size={16} aria-hidden />
            新建自定义主题
          </button>
        )}
      </div>
      {edited && <CustomThemeEditor theme={edited} onClose={() => setEditedId(undefined)} />}
    </Section>
  );
}
