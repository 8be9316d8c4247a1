export * from '../shell/areas'
