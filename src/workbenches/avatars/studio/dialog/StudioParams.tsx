import { applyResolution, pickResolution, supportedResolutions } from '@/generation/rules/resolution';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Select } from '@/kit/overlays/Select';
import {
  ageOptions,
  countOptions,
  genderWords,
  ratioOptions,
  regionOptions,
  type StudioModel,
  unrestricted,
} from '../portraits/options';
import type { PortraitParams } from '../records';
import styles from './dialog.module.css';

export interface StudioParamsProps {
  models: readonly StudioModel[];
  params: PortraitParams;
  onChange(params: PortraitParams): void;
}

export const resolutionsOf = (models: readonly StudioModel[], modelId: string) =>
  supportedResolutions(models.find(({ id }) => id === modelId)?.sizes);

const texts = (values: readonly (string | number)[]) =>
  values.map(value => ({ value: String(value), label: String(value) }));

/** The image model. Another one may have other sizes. */
export function ModelChoice({ models, params, onChange }: StudioParamsProps) {
  return (
    <div className={styles.row}>
      <span>生图分组</span>
      <Select
        aria-label="生图分组"
        value={params.model}
        options={models.map(({ id, name }) => ({ value: id, label: name }))}
        emptyLabel="没有可用的生图分组"
        onChange={model =>
          onChange(
            applyResolution({ ...params, model }, params.resolution ?? '1K', resolutionsOf(models, model)),
          )
        }
      />
    </div>
  );
}

/** Whom the portraits show. */
export function PersonChoice({ params, onChange }: Omit<StudioParamsProps, 'models'>) {
  const { age, gender, region, ...others } = params;
  const chosen = (value: string) => (value === unrestricted ? undefined : value);
  const change = (changes: Partial<PortraitParams>) => {
    const person = { age, gender, region, ...changes };
    onChange({
      ...others,
      ...(person.age && { age: person.age }),
      ...(person.gender && { gender: person.gender }),
      ...(person.region && { region: person.region }),
    });
  };
  return (
    <>
      <div className={styles.row}>
        <span>国家/地区</span>
        <Select
          aria-label="国家/地区"
          value={region ?? unrestricted}
          options={texts(regionOptions)}
          onChange={value => change({ region: chosen(value) })}
        />
      </div>
      <div className={styles.row}>
        <span>人群</span>
        <span className={styles.pair}>
          <Select
            aria-label="年龄"
            value={age ?? unrestricted}
            options={texts(ageOptions)}
            onChange={value => change({ age: chosen(value) })}
          />
          <Select
            aria-label="性别"
            value={gender ?? ''}
            options={[
              { value: '', label: '性别不限' },
              { value: 'female', label: genderWords.female },
              { value: 'male', label: genderWords.male },
            ]}
            onChange={value => change({ gender: value || undefined })}
          />
        </span>
      </div>
    </>
  );
}

/** Shape, size and number of the pictures. */
export function PictureChoice({ models, params, onChange }: StudioParamsProps) {
  const resolutions = resolutionsOf(models, params.model);
  const size = pickResolution(params.resolution, resolutions);
  return (
    <>
      <div className={styles.row}>
        <span>比例</span>
        <SegmentedControl
          size="sm"
          aria-label="比例"
          value={params.ratio}
          options={texts(ratioOptions)}
          onChange={ratio => onChange({ ...params, ratio })}
        />
      </div>
      {resolutions.length > 0 && (
        <div className={styles.row}>
          <span>清晰度</span>
          <SegmentedControl
            size="sm"
            aria-label="清晰度"
            // A model without the usual size makes its smallest.
            value={resolutions.includes(size) ? size : (resolutions[0] ?? size)}
            options={texts(resolutions)}
            onChange={resolution => onChange(applyResolution(params, resolution, resolutions))}
          />
        </div>
      )}
      <div className={styles.row}>
        <span>生成张数</span>
        <SegmentedControl
          size="sm"
          aria-label="生成张数"
          value={String(params.count)}
          options={texts(countOptions)}
          onChange={count => onChange({ ...params, count: Number(count) })}
        />
      </div>
    </>
  );
}
