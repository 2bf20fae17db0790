/*
 * Merges the tables of the feature folders into one and hands it to the loader. It must run before
 * a feature is opened by name, which is why main calls it ahead of its first loadModule.
 */
import { boardgamesModules } from '../boardgames/modules'
import { bridgeModules } from '../bridge/modules'
import { cardsModules } from '../cards/modules'
import { chatModules } from '../chat/modules'
import { editionsModules } from '../editions/modules'
import { formsModules } from '../forms/modules'
import { lobbyModules } from '../lobby/modules'
import { peopleModules } from '../people/modules'
import { runtimeModules } from '../runtime/modules'
import { defineModules } from '../runtime/modules/loader'
import { tableModules } from '../table/modules'
import { tournamentsModules } from '../tournaments/modules'

/** Where the features are found that open by name: each folder has its own table. */
export function startModules(): void {
  // A name can have one loader: if two tables held the same one, the later spread would win.
  defineModules({
    ...runtimeModules,
    ...editionsModules,
    ...formsModules,
    ...peopleModules,
    ...chatModules,
    ...lobbyModules,
    ...tableModules,
    ...cardsModules,
    ...bridgeModules,
    ...boardgamesModules,
    ...tournamentsModules,
  })
}
