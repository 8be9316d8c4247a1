import { today10 } from '../format'
import { publish } from '../namespace'
import { scanBarcode } from './barcode'
import { uuid } from './ids'
import { clearOpenShift, getOpenShift, openShiftKey, setOpenShift } from './open-shift'
import { openPhotoMarkup } from './photo-editor'
import { downscalePhoto, hydratePhotos, openPhoto, photoUrl, storePhoto } from './photos'
import { geoDistM, getLoc, mapLink } from './position'
import { attachSigPad } from './signature'
import { attachVoice } from './voice'

/** What the device can do besides typing, and what it remembers by itself. */
const device = {
  downscalePhoto,
  openPhotoMarkup,
  storePhoto,
  photoUrl,
  openPhoto,
  hydratePhotos,
  attachSigPad,
  scanBarcode,
  _attachVoice: attachVoice,
  getLoc,
  mapLink,
  geoDistM,
  _uuid: uuid,
  _ymd: today10,
  _daysInMonth: daysInMonth,
  _osKey: openShiftKey,
  _getOpenShift: getOpenShift,
  _setOpenShift: setOpenShift,
  _clearOpenShift: clearOpenShift,
}

type Device = typeof device

declare module '../namespace' {
  interface Namespace extends Device {}
}

/** Dates of recurring visits, for the crew's month and the office's board. The visit engine adds its members. */
export interface VisitDates {
  ymd: typeof today10
}

declare global {
  interface Window {
    __wrenfoldSvc?: VisitDates
  }
}

publish(device)
window.__wrenfoldSvc = Object.assign(window.__wrenfoldSvc ?? {}, { ymd: today10 })

/** Months count from 0 and may run past the year in both directions. */
function daysInMonth(year: number, month: number): number {
  return new Date(year, month + 1, 0).getDate()
}
