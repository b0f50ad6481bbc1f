import { Button } from '../controls/Button';
import { systemThemeIds, systemThemes } from '../theme/themes';
import { Specimen } from './Specimen';

const swatches = ['--surface-0', '--surface-2', '--surface-3', '--brand', '--ok', '--info', '--rec', '--err'];

export function ThemeSpecimens() {
  return (
    <Specimen name="themes" wide>
      {systemThemeIds.map(id => (
        <div key={id} className={`theme-card theme-scope theme-${id}`}>
          <div>
            <span className="texts">
              <strong>{systemThemes[id].label}</strong>
              <span style={{ color: 'var(--text-2)' }}>{systemThemes[id].description}</span>
              <span style={{ color: 'var(--text-3)' }}>{id}</span>
            </span>
            <span className="swatches">
              {swatches.map(token => (
                <span key={token} title={token} style={{ background: `var(${token})` }} />
              ))}
            </span>
            <span className="specimen-states">
              <Button size="sm">生成</Button>
              <Button size="sm" variant="secondary">
                取消
              </Button>
            </span>
          </div>
        </div>
      ))}
    </Specimen>
  );
}
