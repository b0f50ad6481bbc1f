import { createFamilyClient } from '../familyClient';
import { AccountApiError } from '../siteRequests';

export class RealPersonError extends AccountApiError {
  override name = 'RealPersonError';
}

/** An approved portrait of a real person, which video models may use as a face. */
export interface RealPersonAsset {
  id: number | string;
  group_id: number | string;
  /** The picture that a node shows. */
  source_url: string;
  /** The library's own address, which video providers receive instead of the picture. */
  asset_url: string;
  artist_name: string;
}

/** The account site's library of real-person assets. Calls fail with a `RealPersonError`. */
export const realPersonApi = { request: createFamilyClient('RealPerson', { ErrorClass: RealPersonError }) };
