import { accountsModules } from '../accounts/modules'
import { boardgamesModules } from '../boardgames/modules'
import { bridgeModules } from '../bridge/modules'
import { cardsModules } from '../cards/modules'
import { chatModules } from '../chat/modules'
import { ddsModules } from '../dds/modules'
import { editionsModules } from '../editions/modules'
import { formsModules } from '../forms/modules'
import { lobbyModules } from '../lobby/modules'
import { peopleModules } from '../people/modules'
import { runtimeModules } from '../runtime/modules'
import { defineModules } from '../runtime/modules/loader'
import { tableModules } from '../table/modules'
import { tournamentsModules } from '../tournaments/modules'

/**
 * Where the features are found that open by name: each folder has its own table. A name without a row is a feature
 * that this build does not have, and its controls are not shown.
 */
export function startModules(): void {
  defineModules({
    ...runtimeModules,
    ...editionsModules,
    ...accountsModules,
    ...formsModules,
    ...peopleModules,
    ...chatModules,
    ...lobbyModules,
    ...tableModules,
    ...cardsModules,
    ...ddsModules,
    ...bridgeModules,
    ...boardgamesModules,
    ...tournamentsModules,
  })
}
