/*
 * Lets a person describe a logo, generates it as a job and shows the logos of the current project.
 * The form state is gathered into one wish, which `startLogo` turns into a job; the project of
 * that job is then kept, so later logos are added to it. Results come from the project, are turned
 * round and are addressed by index. The prompt, options and job tile are built once and then
 * placed into either the portrait or the wide scaffold.
 */
import { useEffect, useState } from 'react'
import { logAnalyticsEvent, logScreenView } from '@/app/logging/analytics'
import { usePortraitLayout } from '@/app/screen'
import type { MediaItem } from '@/content/catalogue'
import { itemName } from '@/content/itemTitle'
import { KeywordChipsInput } from '@/features/portrait/logo_maker/KeywordChipsInput'
import styles from '@/features/portrait/logo_maker/LogoMakerPage.module.css'
import { LogoResults } from '@/features/portrait/logo_maker/LogoResults'
import { loadLogoStyles, logoStylePrompt, startLogo } from '@/features/portrait/logo_maker/logoJob'
import { chooseProject } from '@/generate/chooseProject'
import { JobTile } from '@/generate/JobTile'
import { isPromptShortEnough } from '@/generate/promptLength'
import { reportResult } from '@/generate/ReportDialog'
import { useProjectResults } from '@/generate/useJobFeed'
import { type ShownResult, usePortraitRun } from '@/generate/usePortraitRun'
import { FeaturePageScaffold, TopLevelPageScaffold } from '@/gui_widgets/bars/scaffolds'
import { Button } from '@/gui_widgets/controls/Button'
import { EmptyState } from '@/gui_widgets/controls/EmptyState'
import { KitText } from '@/gui_widgets/controls/KitText'
import { TextField } from '@/gui_widgets/controls/TextField'
import { AppIcon } from '@/gui_widgets/images/AppIcon'
import { MediaImage } from '@/gui_widgets/video/MediaImage'
import { useTexts } from '@/l10n/useTexts'
import { saveSingleMedia, shareMedia } from '@/media/pick/saveMedia'
import { useValue, ValueNotifier } from '@/platform/notifier'
import { listProjectsByFeature, projectOf } from '@/projects/projectFolder'

/**
 * These values double as keys of the `logomaker` texts, so a new type also needs a text of the
 * same name.
 */
const logoTypes = ['textAndGraphic', 'graphicOnly'] as const
type LogoType = (typeof logoTypes)[number]

/** Makes logos out of a description, a name, keywords and a style. */
export function LogoMakerPage({ projectDir = null }: { projectDir?: string | null }) {
  // `common` holds texts shared between features, `texts` those of this one.
  const common = useTexts('common')
  const texts = useTexts('logomaker')
  const portrait = usePortraitLayout()
  const [items, setItems] = useState<readonly MediaItem[]>([])
  const [description, setDescription] = useState('')
  const [companyName, setCompanyName] = useState('')
  const [type, setType] = useState<LogoType>('textAndGraphic')
  const [keywords, setKeywords] = useState<string[]>([])
  // An index into `items`. It may point at nothing while the styles are loading or when none could
  // be read.
  const [style, setStyle] = useState(0)
  // An index into the reversed `results`. It goes back to 0 when the number of results changes.
  const [selected, setSelected] = useState(0)

  // The initializer function makes one notifier for the lifetime of the page. It is shared with
  // `usePortraitRun`, and its value also yields `ownProject`.
  const [shown] = useState<ShownResult>(() => new ValueNotifier<string | null>(null))
  // Starts with the project the page was opened with and is replaced by the project dialog or by a
  // newly started job.
  const [chosenProject, setProject] = useState(projectDir)
  // A logo that was made while the page was closed brings its project along.
  const ownProject = projectOf(useValue(shown))
  // An explicit choice wins over the project of the shown logo.
  const project = chosenProject ?? ownProject
  const run = usePortraitRun('logoGenerate', null, shown, { project })
  // Reversed, so index 0 is the newest logo. `toReversed` makes a copy and leaves the array of the
  // hook as it was.
  const results = useProjectResults(project).toReversed()
  // Undefined while the project has no logos. The page uses this to choose between "create" and
  // "refresh with save", and to show the empty state.
  const result = results[selected]
  // Runs once per visit. The page is usable before the styles arrive; the picker appears as soon
  // as there are any.
  useEffect(() => {
    logScreenView('logo_maker')
    void loadLogoStyles().then(setItems)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new logo shows at once
  useEffect(() => setSelected(0), [results.length])

  // Serves both the create and the refresh button.
  const create = () => {
    // The refresh button is not disabled for a blank description, so the check has to be here as
    // well. Nothing is logged or started when it fails.
    if (!description.trim() || !isPromptShortEnough(description)) return
    logAnalyticsEvent('logo_create_tap')
    // A snapshot of the form at the time of the tap. With no styles loaded `items[style]` is
    // undefined and the style prompt becomes an empty string. `version` is the number of logos so
    // far: 0 for the first logo, 2 when two exist.
    const wish = {
      description,
      // A name that nobody sees any more stays in its field, but not in the logo.
      companyName: type === 'textAndGraphic' ? companyName : '',
      keywords,
      stylePrompt: logoStylePrompt(items[style]),
      version: results.length,
    }
    void run.start(async () => {
      const job = await startLogo(wish, project)
      // With no project yet, `startLogo` begins a new one, and its folder is found from the output
      // path of the job. Without this step the next tap would not know that project and could
      // begin another.
      setProject(projectOf(job.outputPath))
      return { job }
    })
  }
  const save = async (path: string) => {
    logAnalyticsEvent('logo_download_tap')
    await saveSingleMedia('logoMaker', path)
  }
  // Stays undefined without a result, and `LogoResults` then draws no report button.
  const report = result ? () => void reportResult(result, () => {}) : undefined
  const openProjects = async () => {
    const chosen = await chooseProject('logoMaker')
    // Closing the dialog without a choice keeps the current project.
    if (chosen) setProject(chosen)
  }

  // Covers the time from the tap until the job exists, as well as the running job itself.
  const busy = run.starting || run.running !== undefined
  // A running job takes precedence over a failed one, so one tile is enough for both.
  const waiting = run.running ?? run.failed
  const prompt = (
    <>
      <TextField multiline value={description} onChange={setDescription} placeholder={texts.describeYourLogo} />
      {result ? (
        <div className={styles.actions}>
          <Button
            icon="refresh"
            busy={busy}
            onClick={() => {
              // Logged in addition to the `logo_create_tap` that `create` sends, so a refresh with
              // a valid description counts as both events.
              logAnalyticsEvent('logo_regen_tap')
              create()
            }}
          >
            {common.refresh}
          </Button>
          <Button kind="next" icon="save" onClick={() => void save(result)}>
            {common.save}
          </Button>
        </div>
      ) : (
        <Button kind="next" wide icon="apply" busy={busy} disabled={!description.trim()} onClick={create}>
          {texts.createLogo}
        </Button>
      )}
    </>
  )
  // The name field is shown for `textAndGraphic` alone. Its text survives a switch to
  // `graphicOnly` and back, because the state lives in the page and not in the field.
  const options = (
    <>
      <div className={styles.types}>
        {logoTypes.map((one) => (
          <button
            key={one}
            type="button"
            aria-pressed={one === type}
            onClick={() => {
              logAnalyticsEvent('logo_type_change', { type: one })
              setType(one)
            }}
          >
            <KitText maxLines={2}>{texts[one]}</KitText>
          </button>
        ))}
      </div>
      {type === 'textAndGraphic' && (
        <TextField
          value={companyName}
          onChange={setCompanyName}
          label={texts.companyName}
          placeholder={texts.enterCompanyName}
        />
      )}
      <KeywordChipsInput keywords={keywords} onChange={setKeywords} />
      {items.length > 0 && (
        <StylePicker
          items={items}
          selected={style}
          onSelect={(index) => {
            // Logged on each tap, also when the tapped style is already the chosen one.
            logAnalyticsEvent('logo_style_pick')
            setStyle(index)
          }}
        />
      )}
    </>
  )
  // Without a waiting job this is a falsy value that React does not draw, and the wide layout
  // tests it before showing the empty state.
  const tile = waiting && (
    <div className={styles.waiting}>
      <JobTile job={waiting} />
    </div>
  )

  // Placed after all hooks: React needs them to run in the same order when the screen changes
  // between layouts.
  if (portrait)
    return (
      <TopLevelPageScaffold
        title={common.logoCreator}
        titleIcon={<AppIcon icon={appBarIcon} size={28} label="" />}
        home
        onProjects={() => void openProjects()}
      >
        <div className={styles.column}>
          {tile}
          {result && (
            <div className={styles.reveal}>
              <LogoResults
                results={results}
                selected={selected}
                onSelect={setSelected}
                onReport={report}
                onShare={() => void shareMedia('logoMaker', result)}
              />
            </div>
          )}
          {prompt}
          {options}
        </div>
      </TopLevelPageScaffold>
    )
  // On wide screens `LogoResults` gets no report or share handler and so draws neither button; the
  // scaffold receives the path of the chosen logo through `media` instead. `hasProjects` is simply
  // true with an open project, otherwise the function is passed along uncalled to look for one.
  return (
    <FeaturePageScaffold
      title={common.logoCreator}
      backIcon="back_arrow"
      feature="logoMaker"
      media={{ feature: 'logoMaker', path: result, onReported: () => {} }}
      onProjects={() => void openProjects()}
      hasProjects={project ? true : hasLogoProjects}
      sidePanel={
        <div className={styles.column}>
          {prompt}
          {options}
        </div>
      }
    >
      <div className={styles.preview}>
        {tile}
        {result ? (
          <LogoResults results={results} selected={selected} onSelect={setSelected} />
        ) : (
          !tile && <EmptyState icon="imageIcon" title={texts.logoWillAppearHere} text={texts.describeYourLogo} />
        )}
      </div>
    </FeaturePageScaffold>
  )
}

/**
 * Resolves to true as soon as one project of the `logoMaker` feature is listed.
 */
const hasLogoProjects = async () => (await listProjectsByFeature(new Set(['logoMaker']))).length > 0

/**
 * Declared below the component, which works because it is read at render time, after the module
 * has loaded.
 */
const appBarIcon = { path: 'assets/icons/logoMakerAppBar.svg', package: 'funnel_logomaker' }

interface StylePickerProps {
  items: readonly MediaItem[]
  /**
   * The parent holds the choice; this component keeps no state of its own.
   */
  selected: number
  onSelect: (index: number) => void
}

/**
 * Draws the styles as toggle buttons. The file path is the React key, so paths must be unique
 * within the list, while the choice is reported by position.
 */
function StylePicker({ items, selected, onSelect }: StylePickerProps) {
  const { chooseStyle } = useTexts('homepage')
  return (
    <section>
      <h2 className={styles.heading}>{chooseStyle}</h2>
      <div className={styles.styles}>
        {items.map((item, index) => (
          <button
            key={item.filePath}
            type="button"
            className={styles.style}
            aria-pressed={index === selected}
            onClick={() => onSelect(index)}
          >
            <span className={styles.picture}>
              <MediaImage src={item.filePath} fit="cover" width="100%" height="100%" />
              {index === selected && <AppIcon icon="tick" size={28} label="" className={styles.mark} />}
            </span>
            <KitText>{itemName(item)}</KitText>
          </button>
        ))}
      </div>
    </section>
  )
}
