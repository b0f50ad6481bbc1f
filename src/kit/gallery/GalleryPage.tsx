import { GlobalConfirmHost } from '../dialogs/GlobalConfirmHost';
import { GlobalToastHost } from '../dialogs/GlobalToastHost';
import { Select } from '../overlays/Select';
import { setFontScale, useFontScale, useTheme } from '../theme/themeStore';
import { systemThemeIds, systemThemes } from '../theme/themes';
import { ButtonSpecimens } from './ButtonSpecimens';
import { FieldSpecimens } from './FieldSpecimens';
import { LayoutSpecimens } from './LayoutSpecimens';
import { OverlaySpecimens } from './OverlaySpecimens';
import { StatusSpecimens } from './StatusSpecimens';
import { ThemeSpecimens } from './ThemeSpecimens';
import './gallery.css';

const fontScales = ['0.9', '1', '1.15', '1.3'];

/** Every widget in all its states, in the theme of choice. */
export function GalleryPage() {
  const { theme, setTheme } = useTheme();
  const fontScale = useFontScale();
  return (
    <>
      <header className="gallery-head">
        <h1>Tavrel 组件</h1>
        <Select
          aria-label="主题"
          value={theme}
          onChange={setTheme}
          options={systemThemeIds.map(id => ({ value: id, label: systemThemes[id].label }))}
        />
        <Select
          aria-label="字体大小"
          value={String(fontScale)}
          onChange={scale => setFontScale(Number(scale))}
          options={fontScales.map(scale => ({ value: scale, label: `${Number(scale) * 100}%` }))}
        />
      </header>
      <main className="gallery">
        <h2>按钮与开关</h2>
        <ButtonSpecimens />
        <h2>输入</h2>
        <FieldSpecimens />
        <h2>浮层</h2>
        <OverlaySpecimens />
        <h2>状态</h2>
        <StatusSpecimens />
        <h2>排列与文字</h2>
        <LayoutSpecimens />
        <h2>主题</h2>
        <ThemeSpecimens />
      </main>
      <GlobalToastHost />
      <GlobalConfirmHost />
    </>
  );
}
