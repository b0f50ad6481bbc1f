import type { CustomOption } from '@/storage/presets/customOptions';

/** A prompt template of the creation plaza that the user has marked. */
export interface PlazaFavorite {
  /** The favourite's id, which is also the id of the chosen option. */
  id: string;
  type_slug?: string | null;
  title: string;
  /** Missing when the plaza didn't send the body. */
  prompt?: string | null;
  template_id?: string | null;
  cover_url?: string | null;
  model_group_name?: string | null;
}

/** A template that the user has handed in. */
export interface PlazaWork {
  id: string;
  review_status: string;
  /** "unlisted": its author has taken it back, and can show it again. */
  listing_status?: string;
  reject_reason?: string | null;
}

export interface PlazaType {
  id: string | number;
  slug: string;
}

/** The marketplace's functions that the option panels need. Failures reject with an error whose message is shown. */
export interface PlazaClient {
  isMarketplaceAvailable(): boolean;
  /** A list, or an object whose `items` is that list. */
  listFavorites(): Promise<unknown>;
  listPlazaTypes(): Promise<readonly PlazaType[]>;
  readAppVersion(): Promise<string>;
  createPlazaTemplate(payload: object): Promise<PlazaWork>;
  resubmitPlazaTemplate(templateId: string, payload: object): Promise<PlazaWork>;
  listMyPlazaWorks(query: {
    kind: 'free';
    status: 'all';
    page_size: number;
  }): Promise<{ items: PlazaWork[] }>;
  /** Answers the web address of the preset's cover. */
  uploadCustomPresetCover(preset: Pick<CustomOption, 'id' | 'coverUrl'>): Promise<string>;
}
