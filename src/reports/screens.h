/*
 * Declares the one call that fills a Screens object with the reports.
 */
#pragma once
class Screens;

void AddReportScreens(Screens& screens);
