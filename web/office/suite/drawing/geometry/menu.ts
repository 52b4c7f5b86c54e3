/** The shapes that a gallery offers, by category. */
export const MENU: Readonly<Record<string, readonly string[]>> = Object.fromEntries(
  Object.entries({
    'Basic Shapes': `
      rect parallelogram trapezoid diamond roundRect octagon triangle rtTriangle ellipse hexagon plus
      pentagon can cube bevel foldedCorner smileyFace donut noSmoking heart lightningBolt sun moon arc
      bracketPair bracePair leftBracket rightBracket leftBrace rightBrace frame cloud`,
    'Block Arrows': `
      rightArrow leftArrow upArrow downArrow leftRightArrow upDownArrow quadArrow bentArrow uturnArrow
      circularArrow stripedRightArrow notchedRightArrow homePlate chevron`,
    Flowchart: `
      flowChartProcess flowChartAlternateProcess flowChartDecision flowChartInputOutput
      flowChartPredefinedProcess flowChartInternalStorage flowChartDocument flowChartMultidocument
      flowChartTerminator flowChartPreparation flowChartManualInput flowChartManualOperation
      flowChartConnector flowChartOffpageConnector flowChartPunchedCard flowChartPunchedTape
      flowChartSummingJunction flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge
      flowChartDelay flowChartMagneticDisk flowChartDisplay`,
    'Stars and Banners': `
      irregularSeal1 irregularSeal2 star4 star5 star6 star8 star16 star24 star32 ribbon2 verticalScroll
      horizontalScroll wave`,
    Callouts: `
      wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout cloudCallout`,
    'Action Buttons': `
      actionButtonBlank actionButtonHome actionButtonHelp actionButtonInformation actionButtonBackPrevious
      actionButtonForwardNext actionButtonBeginning actionButtonEnd actionButtonReturn
      actionButtonDocument actionButtonSound actionButtonMovie`,
  }).map(([category, names]) => [category, names.trim().split(/\s+/)]),
);
