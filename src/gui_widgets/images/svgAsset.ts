/** A vector picture that ships with the app. An empty package means the app's own assets. */
export interface SvgAssetRef {
  path: string
  package: string
}

/** An icon of the widget kit by its bare name, or any vector picture. */
export type IconSource = string | SvgAssetRef

export const kitIcon = (name: string): SvgAssetRef => ({ path: `assets/icons/${name}.svg`, package: 'gui_widgets' })

export const svgAssetOf = (icon: IconSource): SvgAssetRef => (typeof icon === 'string' ? kitIcon(icon) : icon)

/** The storage path of the bundled file. */
export const assetPath = ({ path, package: owner }: SvgAssetRef): string => (owner ? `packages/${owner}/${path}` : path)

export const assetUrl = (asset: SvgAssetRef): string => `/${assetPath(asset)}`
