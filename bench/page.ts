/*
 * Installs the storage and link layers, then offers the benchmark functions as one flat object on
 * window. A later module replaces a function of the same name from an earlier one, so exported
 * names must differ.
 */
import { installLink } from '@/link/install'
import { installRepository } from '@/storage/install'
import * as badges from './badges'
import * as captures from './captures'
import * as continuing from './continuing'
import * as engines from './engines'
import * as figures from './figures'
import { openLedger } from './ledger'
import * as opening from './opening'
import * as packing from './packing'
import * as reconciling from './reconciling'
import * as saving from './saving'
import * as syncing from './syncing'
import * as unlocking from './unlocking'

// Both installs run before window.bench exists, so no call can come ahead of them.
installRepository()
installLink()

// `npm run bench` calls these from outside, each in a browser profile of its own.
Object.assign(window, {
  bench: {
    openLedger,
    ...saving,
    ...opening,
    ...unlocking,
    ...syncing,
    ...figures,
    ...engines,
    ...badges,
    ...captures,
    ...reconciling,
    ...packing,
    ...continuing,
  },
})
